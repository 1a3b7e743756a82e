// Importing this module makes hashing passwords fast, for tests that sign players in: `N` is the cost of a hash.
import crypto from 'node:crypto';
import { syncBuiltinESMExports } from 'node:module';

const { scrypt } = crypto;
crypto.scrypt = (password, salt, length, options, callback) =>
  scrypt(password, salt, length, { ...options, N: 2 }, callback);
syncBuiltinESMExports();
