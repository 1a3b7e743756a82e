import { Hono } from 'hono';
import { sql, tables } from '../core/database';

// Seasonal events, which whoever runs the server switches on and off.

tables('events', 'CREATE TABLE events (name TEXT PRIMARY KEY, running INTEGER NOT NULL)');

const running = sql<[string], { running: number }>('SELECT running FROM events WHERE name = ?');
const set = sql<[string, number]>('INSERT OR REPLACE INTO events VALUES (?, ?)');

const isOn = (name: string) => running.one(name)?.running === 1;
export const setOn = (name: string, on: boolean) => void set.run(name, on ? 1 : 0);

export const eventRoutes = new Hono().get('/eventos', (c) => c.json({ natal: isOn('natal') }));
