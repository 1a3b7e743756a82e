/** Formats a time as 2026-01-31 18:05:09, in this machine's time zone. Such texts sort by time. */
export const formatTime = (time = Date.now()) => new Date(time).toLocaleString('sv');
