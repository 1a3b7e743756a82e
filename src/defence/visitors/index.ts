// The rooms here that no other names.
export {};
