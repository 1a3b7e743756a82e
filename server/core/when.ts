/** A moment by this machine's clock, as logs and lists show it. */
export const when = (at = Date.now()) => new Date(at).toLocaleString('sv');
