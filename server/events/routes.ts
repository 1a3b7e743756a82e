import { Hono } from 'hono';
import { defineTables, sql } from '../core/database';

// Seasonal events, which the server's operator switches on and off.

defineTables('events', 'CREATE TABLE events (name TEXT PRIMARY KEY, running INTEGER NOT NULL)');

const selectEvent = sql<[string], { running: number }>('SELECT running FROM events WHERE name = ?');
const saveEvent = sql<[string, number]>('INSERT OR REPLACE INTO events VALUES (?, ?)');

const isEventRunning = (name: string) => selectEvent.get(name)?.running === 1;
export const setEventRunning = (name: string, isRunning: boolean) =>
  void saveEvent.run(name, isRunning ? 1 : 0);

export const eventRoutes = new Hono().get('/eventos', (context) =>
  context.json({ natal: isEventRunning('natal') }),
);
