/** Sets some fields of an object. Unlike `Object.assign`, it allows only fields that the object's type has. */
export const setFields = <T extends object, K extends keyof T>(record: T, fields: Pick<T, K>): T =>
  Object.assign(record, fields);
