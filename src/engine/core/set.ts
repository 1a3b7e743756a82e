/** Sets some fields of a record. A name that it doesn't have is an error of types; `Object.assign` lets it pass. */
export const set = <T extends object, K extends keyof T>(record: T, fields: Pick<T, K>): T =>
  Object.assign(record, fields);
