/** What every page of the dashboard does by itself; a page's own script can use the rest. */
const REFRESH_MS = 1000;
const NOTICE_MS = 4000;

const base = location.pathname.replace(/\/$/, '');

/** An element with text in it, never markup: what screens send is shown here. */
export function make(tag, text = '', properties = {}) {
  return Object.assign(document.createElement(tag), { textContent: text }, properties);
}

let noticeTimer;
export function tell(text) {
  const notice = document.getElementById('notice');
  notice.textContent = text;
  clearTimeout(noticeTimer);
  noticeTimer = setTimeout(() => (notice.textContent = ''), NOTICE_MS);
}

export async function order(name, details, failureText = 'Nenhuma TV conectada recebeu o pedido.') {
  const response = await fetch(`${base}/orders`, {
    method: 'POST',
    body: JSON.stringify({ ...details, order: name }),
  });
  const { done } = await response.json();
  tell(done ? 'Feito.' : response.ok ? failureText : 'O pedido não foi entendido.');
  await refresh();
  return done === true;
}

export function onSubmit(form, handle) {
  form.addEventListener('submit', (event) => {
    event.preventDefault();
    handle(Object.fromEntries(new FormData(form)));
  });
}

const listeners = [showFields];
/** Has the page's own script draw what the simple elements can't show. */
export function onState(listener) {
  listeners.push(listener);
}

function showFields(state) {
  for (const element of document.querySelectorAll('[data-show]')) {
    const value = state[element.dataset.show];
    // Nothing changes under the hands of who chooses, or under the pointer of who reads.
    if (element === document.activeElement || element.dataset.shown === JSON.stringify(value)) continue;
    element.dataset.shown = JSON.stringify(value);
    if (element instanceof HTMLSelectElement) element.value = value;
    else if (element instanceof HTMLImageElement) {
      element.hidden = !value;
      if (value) element.src = value;
    } else if (Array.isArray(value)) element.replaceChildren(...value.map((text) => make('li', text)));
    else element.textContent = value ?? '';
  }
}

async function refresh() {
  const state = await (await fetch(`${base}/state`)).json();
  listeners.forEach((listener) => listener(state));
}

for (const form of document.querySelectorAll('form[data-order]')) {
  onSubmit(form, (fields) => order(form.dataset.order, fields, form.dataset.failure));
}

async function keepFresh() {
  await refresh().catch(() => tell('O simulador não responde.'));
  setTimeout(keepFresh, REFRESH_MS);
}
keepFresh();
