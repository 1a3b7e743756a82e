// Whoever imports this works out passwords at once: what each costs the server delays no test that isn't about that.
import crypto from 'node:crypto';
import { syncBuiltinESMExports } from 'node:module';

const { scrypt } = crypto;
crypto.scrypt = (password, salt, length, cost, done) =>
  scrypt(password, salt, length, { ...cost, N: 2 }, done);
syncBuiltinESMExports();
