import { Hono } from 'hono';
import { defineTables, sql } from '../core/database';

// Seasonal events, which whoever runs the server switches on and off.

defineTables('events', 'CREATE TABLE events (name TEXT PRIMARY KEY, running INTEGER NOT NULL)');

const eventByName = sql<[string], { running: number }>('SELECT running FROM events WHERE name = ?');
const saveEvent = sql<[string, number]>('INSERT OR REPLACE INTO events VALUES (?, ?)');

const isRunning = (name: string) => eventByName.one(name)?.running === 1;
export const setRunning = (name: string, on: boolean) => void saveEvent.run(name, on ? 1 : 0);

export const eventRoutes = new Hono().get('/eventos', (c) => c.json({ natal: isRunning('natal') }));
