/**
 * Runs the owner's page in the browser: it polls the state of the service and redraws screens,
 * conditions and notes from it, while forms and buttons send orders the other way. Orders go
 * through `order`, which reports the outcome and refreshes at once instead of waiting for the next
 * round. What is already drawn is remembered between rounds, so that polling doesn't disturb
 * somebody who is using the page.
 */
const REFRESH_MS = 1000;
const NOTICE_MS = 4000;

const ACTIVITIES = {
  PLAYING: 'reproduzindo',
  IDLE: 'sem nada para reproduzir',
  CONNECTING: 'conectando',
  PAIRING: 'esperando o código',
  ERROR: 'com erro',
};

const byId = (id) => document.getElementById(id);
const forms = document.forms;

/** An element with text in it, never markup: what screens send is shown here. */
function make(tag, text = '', properties = {}) {
  return Object.assign(document.createElement(tag), { textContent: text }, properties);
}

let noticeTimer;
function tell(text) {
  byId('notice').textContent = text;
  // Otherwise the timer of an earlier notice would wipe this one too soon.
  clearTimeout(noticeTimer);
  noticeTimer = setTimeout(() => (byId('notice').textContent = ''), NOTICE_MS);
}

/**
 * Resolves to true only when the order took effect. A refused order answers 422 without `done`, so
 * `response.ok` tells "not understood" from "understood, but nothing done", for which callers may
 * give their own text.
 */
async function order(name, details, failureText = 'Nenhuma TV conectada recebeu o pedido.') {
  const response = await fetch('/dashboard/orders', {
    method: 'POST',
    body: JSON.stringify({ order: name, ...details }),
  });
  const { done } = await response.json();
  tell(done ? 'Feito.' : response.ok ? failureText : 'O pedido não foi entendido.');
  await refresh();
  return done === true;
}

async function refresh() {
  const state = await (await fetch('/dashboard/state')).json();
  showScreens(state.screens);
  showConditions(state.conditions);
  showNotes(state.notes, state.screens);
  byId('reports').textContent = state.reports > 0 ? `Relatórios recebidos: ${state.reports}` : '';
}

let shownScreens = '';
function showScreens(screens) {
  // Drawn only when something changed, so that no button goes away under the pointer.
  if (JSON.stringify(screens) === shownScreens) return;
  shownScreens = JSON.stringify(screens);
  byId('no-screens').hidden = screens.length > 0;
  byId('screens').replaceChildren(...screens.map(drawScreen));
  const { tvId } = forms.send.elements;
  // Replacing the options loses the selection, so it is put back if that screen is still listed.
  const chosen = tvId.value;
  tvId.replaceChildren(...screens.map((screen) => make('option', screen.name, { value: screen.tvId })));
  if (screens.some((screen) => screen.tvId === chosen)) tvId.value = chosen;
}

function drawScreen({ tvId, name, isPaired, isConnected, activity }) {
  const item = make('li');
  const state = [isConnected ? 'conectada' : 'desconectada', isPaired ? 'pareada' : 'sem dono'];
  if (isConnected && activity) state.push(ACTIVITIES[activity] ?? activity);
  item.append(
    make('strong', name),
    make('span', state.join(' · '), { className: 'quiet' }),
    make('code', tvId),
  );
  if (isPaired) {
    const buttons = make('p', '', { className: 'buttons' });
    const add = (text, onclick) => buttons.append(make('button', text, { onclick }));
    add('Enviar playlist de exemplo', () => order('playlist', { tvId, isEmpty: false }));
    add('Esvaziar playlist', () => order('playlist', { tvId, isEmpty: true }));
    // An order to a disconnected TV reports false although the screen has been removed, hence a
    // failure text that says so.
    add('Remover TV', () => order('remove', { tvId }, 'Removida. A TV saberá quando se conectar.'));
    item.append(buttons);
  }
  return item;
}

function showConditions(conditions) {
  for (const select of forms.conditions.elements) {
    // A select in use keeps its value, or a refresh would undo a choice being made.
    if (select === document.activeElement) continue;
    // Option values are JSON text, which keeps null, numbers and strings apart: null matches
    // `null`, and normal matches `"normal"` with its quotes.
    select.value = JSON.stringify(conditions[select.name]);
    // The first option counts as the usual state; any other marks the select as changed.
    select.classList.toggle('changed', select.selectedIndex !== 0);
  }
}

/**
 * List items by note id, reused in each round so that details which somebody has opened stay open.
 */
const drawnNotes = new Map();
function showNotes(notes, screens) {
  const list = byId('notes');
  const current = new Set(notes.map((note) => note.id));
  for (const [id, item] of drawnNotes) {
    if (current.has(id)) continue;
    item.remove();
    drawnNotes.delete(id);
  }
  for (const note of notes) {
    const item = drawnNotes.get(note.id) ?? make('li');
    if (!drawnNotes.has(note.id)) {
      // Only this fixed markup is parsed; the note's own content goes in as text below.
      item.innerHTML = '<details><summary></summary><pre></pre></details>';
      drawnNotes.set(note.id, item);
      list.prepend(item);
    }
    const screen = screens.find(({ tvId }) => tvId === note.tvId);
    item.querySelector('summary').replaceChildren(
      make('time', new Date(note.at).toLocaleTimeString('pt-BR')),
      make('span', note.direction === 'sent' ? '→' : '←', {
        title: note.direction === 'sent' ? 'do servidor' : 'da TV',
      }),
      make('span', note.type, { title: screen?.name ?? '' }),
      make('span', note.count > 1 ? `× ${note.count}` : '', { className: 'count' }),
    );
    // Rewritten for known notes too, just as the count above may have grown.
    item.querySelector('pre').textContent = note.text;
  }
}

function onSubmit(form, handle) {
  form.addEventListener('submit', (event) => {
    event.preventDefault();
    handle(Object.fromEntries(new FormData(form)));
  });
}

onSubmit(forms.pair, async ({ code, name }) => {
  const isPaired = await order('pair', { code, name }, 'Nenhuma TV mostra este código.');
  // After a failure the typed code stays, ready to be corrected.
  if (isPaired) forms.pair.reset();
});

onSubmit(forms.send, ({ tvId, message }) => {
  let parsed;
  try {
    parsed = JSON.parse(message);
  } catch {
    return tell('O conteúdo não é um JSON válido.');
  }
  return order('send', { tvId, message: parsed });
});

onSubmit(forms.close, ({ close }) => {
  // A value such as "4429 too_many" gives code 4429 and reason "too_many". 1006 stands for a
  // connection lost without a close frame and can't be sent in one, so it becomes a drop.
  const [code, reason = ''] = close.split(' ');
  return code === '1006' ? order('drop') : order('close', { code: Number(code), reason });
});

forms.conditions.addEventListener('change', ({ target }) => {
  // Without focus the select is no longer skipped by `showConditions`, so the refresh after the
  // order shows what the service really holds.
  target.blur();
  return order('conditions', { changes: { [target.name]: JSON.parse(target.value) } });
});

for (const id of ['recover', 'expire', 'flood']) byId(id).addEventListener('click', () => order(id));

const messages = await (await fetch('/dashboard/messages.json')).json();
const { example, message } = forms.send.elements;
// Each option's value is its index in `messages`, by which `showExample` finds the message.
example.replaceChildren(...messages.map(({ label }, index) => make('option', label, { value: index })));
const showExample = () => (message.value = JSON.stringify(messages[example.value].message, null, 2));
example.addEventListener('change', showExample);
showExample();

// The pause starts only after a refresh has ended, so slow answers don't pile up, and a failed one
// doesn't end the loop.
for (;;) {
  await refresh().catch(() => tell('O simulador não responde.'));
  await new Promise((resolve) => setTimeout(resolve, REFRESH_MS));
}
