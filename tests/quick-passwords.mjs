// Importing this module makes hashing passwords fast, for tests of other things.
import crypto from 'node:crypto';
import { syncBuiltinESMExports } from 'node:module';

const { scrypt } = crypto;
crypto.scrypt = (password, salt, length, cost, callback) =>
  scrypt(password, salt, length, { ...cost, N: 2 }, callback);
syncBuiltinESMExports();
