import { readFileSync } from 'node:fs';

import * as v from 'valibot';

import { failure, json, readJson } from '../answers';
import { fileResponse } from '../fileResponse';
import type { StandIn } from '../StandIn';
import { describeService } from './describeService';
import { carryOut, OrderSchema } from './orders';

/**
 * Only these paths lead to a file, so a requested path is never itself used as a file name.
 */
const FILES = new Map([
  ['/dashboard', 'dashboard.html'],
  ['/dashboard/', 'dashboard.html'],
  ['/dashboard/dashboard.css', 'dashboard.css'],
  ['/dashboard/dashboard.js', 'dashboard.js'],
  ['/dashboard/messages.json', 'messages.json'],
]);

/** The page of the person who owns the screens, and what it asks for. */
export async function answerDashboard(standIn: StandIn, request: Request): Promise<Response> {
  const { pathname } = new URL(request.url);
  if (request.method === 'POST' && pathname === '/dashboard/orders') {
    // A body that isn't JSON arrives as undefined.
    const order = v.safeParse(OrderSchema, await readJson(request));
    if (!order.success) return failure(422, v.flatten(order.issues));
    return json(200, { done: carryOut(standIn, order.output) });
  }
  if (pathname === '/dashboard/state') return json(200, describeService(standIn));
  const file = FILES.get(pathname);
  return file ? fileResponse(file, readFileSync(new URL(file, import.meta.url)), request) : failure(404);
}
