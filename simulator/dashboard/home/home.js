/*
 * Draws the parts of the home page that data-show can't express, and turns its forms and buttons
 * into orders. State flows one way: page.js fetches it and hands it to the onState listener, which
 * redraws screens, conditions, notes and reports. Orders flow back through order(), which fetches
 * the state again once it is answered. Because redrawing happens every second, the functions here
 * take care to keep choices, focus and unfolded lines.
 */
import { make, onState, onSubmit, order, tell } from '/dashboard/page.js';

const ACTIVITIES = {
  PLAYING: 'reproduzindo',
  IDLE: 'sem nada para reproduzir',
  CONNECTING: 'conectando',
  PAIRING: 'esperando o código',
  ERROR: 'com erro',
};

/** From the server to the television, and back. */
const SIGNS = { sent: '→', received: '←' };

const byId = (id) => document.getElementById(id);
const forms = document.forms;

onState(({ screens, conditions, notes, reports }) => {
  showScreens(screens);
  showConditions(conditions);
  showNotes(notes, screens);
  showReports(reports);
});

/**
 * The JSON of the screens last drawn. It starts as an empty text, which no list serialises to, so
 * the first state is drawn even when it holds no screens.
 */
let shownScreens = '';
function showScreens(screens) {
  // Drawn only when something changed, so that no button goes away under the pointer.
  if (JSON.stringify(screens) === shownScreens) return;
  shownScreens = JSON.stringify(screens);
  byId('no-screens').hidden = screens.length > 0;
  byId('screens').replaceChildren(...screens.map(drawScreen));
  const { tvId } = forms.send.elements;
  // Replacing the options resets the select to its first one, so the choice is remembered and put
  // back if that screen still exists.
  const chosen = tvId.value;
  tvId.replaceChildren(...screens.map((screen) => make('option', screen.name, { value: screen.tvId })));
  if (screens.some((screen) => screen.tvId === chosen)) tvId.value = chosen;
  showPlaylists(screens.filter((screen) => screen.isPaired));
}

/**
 * Called from showScreens only, so the options are rebuilt just when a screen or its playlist
 * changed.
 */
function showPlaylists(screens) {
  const { media } = forms.change.elements;
  const chosen = media.value;
  media.replaceChildren(
    ...screens.map(({ tvId, name, playlist }) => {
      const group = make('optgroup', '', { label: name });
      group.append(
        ...playlist.map(({ id, title, scheduleStart }) => {
          const start = scheduleStart && new Date(scheduleStart).toLocaleTimeString('pt-BR');
          // One option carries both the screen and the item, as JSON, because the same item may be
          // in the playlists of several screens. The "change" form parses it back into the two
          // fields of its order.
          return make('option', start ? `${title} (a partir das ${start})` : title, {
            value: JSON.stringify({ tvId, id }),
          });
        }),
      );
      return group;
    }),
  );
  // The JSON text of an option is the same at each drawing, so comparing texts finds the former
  // choice. If the item has left the playlist, the select stays at its first option.
  if ([...media.options].some(({ value }) => value === chosen)) media.value = chosen;
}

function drawScreen({ tvId, name, isPaired, isConnected, activity, pictureTakenAt }) {
  const item = make('li');
  const state = [isConnected ? 'conectada' : 'desconectada', isPaired ? 'pareada' : 'sem dono'];
  // Just paired, a screen has not yet said anything newer.
  const isOutdated = isPaired && activity === 'PAIRING';
  // A connected, paired screen that plays reads "conectada · pareada · reproduzindo". While its
  // last word is still PAIRING, the third part is left out. An activity without a translation is
  // shown as it came.
  if (isConnected && activity && !isOutdated) state.push(ACTIVITIES[activity] ?? activity);
  item.append(
    make('strong', name),
    make('span', state.join(' · '), { className: 'quiet' }),
    make('code', tvId),
  );
  if (pictureTakenAt) {
    // The time of the picture is in the address so that a new picture has a new address, and the
    // browser loads it instead of showing the one it already has.
    const src = `/host/media.quenvaris.com/screenshots/${tvId}.jpg?${pictureTakenAt}`;
    item.append(make('img', '', { src, alt: `Captura da tela de ${name}` }));
  }
  if (isPaired) {
    const buttons = make('p', '', { className: 'buttons' });
    const add = (text, onclick) => buttons.append(make('button', text, { onclick }));
    add('Enviar playlist de exemplo', () => order('playlist', { tvId, isEmpty: false }));
    add('Esvaziar playlist', () => order('playlist', { tvId, isEmpty: true }));
    add('Remover TV', () => order('remove', { tvId }, 'Removida. A TV saberá quando se conectar.'));
    item.append(buttons);
  }
  return item;
}

function showConditions(conditions) {
  for (const select of forms.conditions.elements) {
    // The select in use is left alone, or the refresh would undo a choice being made.
    if (select === document.activeElement) continue;
    // The options hold JSON, so that null, numbers, booleans and texts stay distinct: null selects
    // the option "null". The first option counts as the normal condition; any other, or a value
    // that has no option, is marked as changed.
    select.value = JSON.stringify(conditions[select.name]);
    select.classList.toggle('changed', select.selectedIndex !== 0);
  }
}

/** Draws entries as lines that unfold. What has not changed stays as it is, under the pointer of who reads it. */
function makeLines(list) {
  // Each list has its own map from entry id to element. Reusing the element is what keeps an
  // unfolded line open across refreshes.
  const drawn = new Map();
  return (entries) => {
    const current = new Set(entries.map(({ id }) => id));
    for (const [id, item] of drawn) {
      if (current.has(id)) continue;
      item.remove();
      drawn.delete(id);
    }
    entries.forEach(({ id, at, sign = '', title, hint = '', count, text }, index) => {
      const item = drawn.get(id) ?? make('li');
      // Only fixed markup goes through innerHTML. The texts of the entries are set as textContent,
      // so markup in a message is shown and not run.
      if (!drawn.has(id)) item.innerHTML = '<details><summary></summary><pre></pre></details>';
      drawn.set(id, item);
      // An element is moved only if it isn't already at its place. With a new entry on top, the
      // new line is inserted at 0 and the older ones then already stand at 1, 2 and so on.
      if (list.children[index] !== item) list.insertBefore(item, list.children[index] ?? null);
      item
        .querySelector('summary')
        .replaceChildren(
          make('time', new Date(at).toLocaleTimeString('pt-BR')),
          make('span', sign),
          make('span', title, { title: hint }),
          make('span', count > 1 ? `× ${count}` : '', { className: 'count' }),
        );
      const body = item.querySelector('pre');
      // Writing the same text again would replace the text node and lose the reader's selection.
      if (body.textContent !== text) body.textContent = text;
    });
  };
}

const drawNotes = makeLines(byId('notes'));
function showNotes(notes, screens) {
  const nameOf = (tvId) => screens.find((screen) => screen.tvId === tvId)?.name ?? '';
  drawNotes(
    notes.map((note) => ({
      ...note,
      title: note.type,
      sign: SIGNS[note.direction],
      hint: nameOf(note.tvId),
    })),
  );
}

const drawReports = makeLines(byId('reports'));
function showReports(reports) {
  byId('no-reports').hidden = reports.length > 0;
  // The kind serves as id, so a further report of a kind updates its line instead of adding one.
  drawReports(reports.map((report) => ({ ...report, id: report.kind, title: report.kind })));
}

onSubmit(forms.pair, async ({ code, name }) => {
  // The form is emptied only on success; after a wrong code, what was typed stays for correction.
  const isPaired = await order('pair', { code, name }, 'Nenhuma TV mostra este código.');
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

onSubmit(forms.change, ({ media, change }) => order('change', { ...JSON.parse(media), change }));

onSubmit(forms.close, ({ close }) => {
  // An option's value is a code, a space and a reason; without a reason the text is empty. Code
  // 1006 stands for a connection that broke without a close frame and can't be sent in one, so it
  // becomes the order "drop".
  const [code, reason = ''] = close.split(' ');
  return code === '1006' ? order('drop') : order('close', { code: Number(code), reason });
});

forms.conditions.addEventListener('change', ({ target }) => {
  // Focus is given up first because showConditions skips the focused select, and the refresh after
  // the order would then not update its mark.
  target.blur();
  return order('conditions', { changes: { [target.name]: JSON.parse(target.value) } });
});

for (const id of ['recover', 'forget', 'expire', 'flood'])
  byId(id).addEventListener('click', () => order(id));

/**
 * This wait comes last, so the listener and the handlers above are in place before it, whatever
 * the answer takes.
 */
const messages = await (await fetch('/dashboard/home/messages.json')).json();
const { example, message } = forms.send.elements;
example.replaceChildren(...messages.map(({ label }, index) => make('option', label, { value: index })));
/**
 * The option's value is the index of the message. Choosing an example overwrites the text area
 * with its formatted JSON, which can be edited before sending.
 */
const showExample = () => (message.value = JSON.stringify(messages[example.value].message, null, 2));
example.addEventListener('change', showExample);
showExample();
