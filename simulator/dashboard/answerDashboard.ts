/*
 * Answers requests under /dashboard, with the path alone choosing the branch. A stylesheet, script
 * or JSON file is served from disk first. Otherwise the path names a page in PAGES, and what
 * follows it asks for the state as JSON, carries an order or, if absent, draws the HTML. An order
 * that the page doesn't know gives 422; one that reached nobody still gives 200, with done false.
 */
import { existsSync, readFileSync } from 'node:fs';

import { failure, json, readJson } from '../service/answers';
import { fileResponse } from '../service/fileResponse';
import type { Page, Simulated } from './Page';
import { PAGES, pathOf } from './pages';

const read = (file: string) => readFileSync(new URL(file, import.meta.url));

/** The pages of the person who owns the screens and of whoever makes them fail, and what these pages ask for. */
export async function answerDashboard(simulated: Simulated, request: Request): Promise<Response> {
  const { pathname } = new URL(request.url);
  const file = /^\/dashboard\/((?:\w+\/)?\w+\.(?:css|js|json))$/.exec(pathname)?.[1];
  if (file) {
    return existsSync(new URL(file, import.meta.url))
      ? fileResponse(file, read(file), request)
      : failure(404);
  }
  // The first group is lazy, so /dashboard/state is the state of "home" and not a page named
  // "state"; /dashboard/radio/state gives "radio" and "state".
  const [, name = 'home', question] =
    /^\/dashboard(?:\/(\w+))??(?:\/(state|orders))?\/?$/.exec(pathname) ?? [];
  const page = PAGES.get(name);
  if (!page) return failure(404);
  if (question === 'state') return json(200, page.describe(simulated));
  if (question === undefined) return draw(name, page);
  const done = page.takeOrder(simulated, await readJson(request));
  return done === null ? failure(422) : json(200, { done });
}

function draw(name: string, { title }: Page): Response {
  const links = [...PAGES].map(
    ([each, { title }]) =>
      `<a href="${pathOf(each)}"${each === name ? ' aria-current="page"' : ''}>${title}</a>`,
  );
  // PAGE is filled last, so the words TITLE and LINKS inside a page's own HTML stay as they are.
  // Its replacement is a function because a plain text would have its "$" patterns interpreted.
  const html = read('frame.html')
    .toString()
    .replaceAll('TITLE', title)
    .replace('LINKS', links.join('\n'))
    .replace('PAGE', () => read(`${name}/page.html`).toString());
  return new Response(html, { headers: { 'content-type': 'text/html; charset=utf-8' } });
}
