/** The page that the television hands to the phone. It must work on old phones, and without the internet. */
import { COLORS, PLAYER_COLORS } from '../../constants/colorPalettes';
import { ALLOWED_UPLOAD_MIME_TYPES, MAX_UPLOAD_BYTES, MAX_UPLOAD_MB } from './uploadLimits';
import { describeRejection } from './uploadValidation';

/**
 * Uses no font or picture from elsewhere, since the phone may have no internet. The ids and the
 * classes message, error and success are also used by the script, which TypeScript doesn't check,
 * so rename them in both. The uppercase of #code is only for the eye: the field's value stays as
 * typed, and the script and the television normalize it themselves. The 26px of .message hold one
 * line (18px × 1.4 = 25.2px), so the layout doesn't jump when a text appears. An id rule that sets
 * display would beat [hidden] and keep its element visible.
 */
const STYLE = `
* { box-sizing: border-box; }
body { margin: 0; padding: 24px 16px; background: #000; color: #fff; font: 18px/1.4 sans-serif; }
main { max-width: 420px; margin: 0 auto; }
h1 { margin: 0 0 24px; color: ${PLAYER_COLORS.BRAND}; font-size: 28px; text-align: center; }
label { display: block; margin: 16px 0 8px; }
input { width: 100%; padding: 14px; border: 1px solid #555; border-radius: 10px; background: ${COLORS.SURFACE}; color: #fff;
  font-size: 18px; }
#code { font-size: 30px; letter-spacing: 4px; text-align: center; text-transform: uppercase; }
button { width: 100%; margin-top: 16px; padding: 16px; border: 0; border-radius: 10px; background: ${PLAYER_COLORS.BRAND};
  color: #000; font-size: 20px; font-weight: bold; }
button:disabled { opacity: 0.4; }
#progress { height: 10px; margin-top: 16px; border-radius: 5px; background: #333; }
#bar { width: 0; height: 10px; border-radius: 5px; background: ${COLORS.SUCCESS}; }
.message { min-height: 26px; }
.hint { color: #aaa; font-size: 15px; }
.error { color: #ff6961; }
.success { color: ${COLORS.SUCCESS}; }
[hidden] { display: none; }
`;

// In the words of browsers of 2013, which some phones in shops still have.
const SCRIPT = `
function element(id) { return document.getElementById(id); }
function show(step) {
  element('codeStep').hidden = step !== 'codeStep';
  element('uploadStep').hidden = step !== 'uploadStep';
  element('doneStep').hidden = step !== 'doneStep';
}
function tell(id, text, style) {
  element(id).textContent = text;
  element(id).className = 'message ' + (style || '');
}
function parse(text) {
  try { return JSON.parse(text) || {}; } catch (error) { return null; }
}

// Goes with the file, which the television takes from nobody else.
var accepted = '';

function submitCode() {
  var field = element('code');
  var button = element('enter');
  var code = field.value.trim();
  if (button.disabled) return;
  if (!code) { tell('codeMessage', 'Digite o código.'); return; }
  button.disabled = true;
  tell('codeMessage', 'Verificando…');
  function fail() {
    tell('codeMessage', 'Falha de conexão com a TV.', 'error');
    button.disabled = false;
  }
  var request = new XMLHttpRequest();
  request.open('POST', '/auth');
  request.setRequestHeader('Content-Type', 'application/json');
  request.timeout = 20000;
  request.ontimeout = fail;
  request.onerror = fail;
  request.onload = function () {
    var answer = parse(request.responseText);
    if (!answer) { fail(); return; }
    if (answer.ok === true) {
      accepted = code.replace(/[\\s-]/g, '').toUpperCase();
      show('uploadStep');
      return;
    }
    if (typeof answer.attemptsLeft === 'number') element('attempts').textContent = answer.attemptsLeft;
    var endings = {
      too_many_attempts: 'Tentativas esgotadas. Gere um novo código na TV.',
      expired: 'Código expirado. Gere um novo na TV.'
    };
    var ending = endings[answer.reason];
    tell('codeMessage', ending || 'Código incorreto.', 'error');
    field.disabled = Boolean(ending);
    button.disabled = Boolean(ending);
  };
  request.send(JSON.stringify({ code: code }));
}

function nameOf(file) {
  try { return encodeURIComponent(accepted + file.name); } catch (error) { return accepted + 'arquivo'; }
}

function submitFile() {
  var picker = element('file');
  var button = element('send');
  var file = picker.files[0];
  if (!file) return;
  if (file.size > LIMITS.bytes) { tell('uploadMessage', LIMITS.tooLarge, 'error'); return; }
  if (LIMITS.types.indexOf(file.type) < 0) { tell('uploadMessage', LIMITS.wrongType, 'error'); return; }
  button.disabled = true;
  picker.disabled = true;
  element('bar').style.width = '0';
  element('progress').hidden = false;
  tell('uploadMessage', 'Enviando…');
  function fail(text) {
    tell('uploadMessage', text, 'error');
    button.disabled = false;
    picker.disabled = false;
    element('progress').hidden = true;
  }
  var request = new XMLHttpRequest();
  request.open('POST', '/upload');
  request.setRequestHeader('X-File-Name', nameOf(file));
  request.setRequestHeader('X-File-Type', file.type);
  request.upload.onprogress = function (event) {
    if (event.lengthComputable) {
      element('bar').style.width = Math.round(100 * event.loaded / event.total) + '%';
    }
  };
  request.onerror = function () { fail('Conexão interrompida.'); };
  request.onload = function () {
    if (request.status === 200) { show('doneStep'); return; }
    fail((parse(request.responseText) || {}).error || 'Falha no envio.');
  };
  request.send(file);
}

element('enter').onclick = submitCode;
element('code').onkeydown = function (event) { if (event.keyCode === 13) submitCode(); };
element('file').onchange = function () {
  element('send').disabled = !element('file').files.length;
  tell('uploadMessage', '');
};
element('send').onclick = submitFile;
`;

/**
 * Builds the whole page as one text, with neither the code nor anything of the session in it. Its
 * three sections are steps that the script shows one at a time. Once /auth accepts a code, the
 * script keeps it without dash or spaces and puts it before the file's name: ABC-234 and foto.png
 * go out as ABC234foto.png. The session's claim compares those first six characters, so both sides
 * must agree on that form. maxAttempts is only the number shown at first; answers from /auth
 * replace it, for example 3 by 2 after one wrong code.
 */
export function buildUploadPageHtml(maxAttempts: number): string {
  // Reaches the browser as LIMITS, so that a phone learns of a wrong size or type before it sends
  // hundreds of megabytes. The script reads these keys by name from inside a string, so renaming
  // one here breaks it without a type error. A file of exactly MAX_UPLOAD_BYTES passes, and a type
  // must match an entry exactly, so a file for which the browser reports no type is refused. The
  // content isn't looked at here; that remains for the television.
  const limits = {
    bytes: MAX_UPLOAD_BYTES,
    types: ALLOWED_UPLOAD_MIME_TYPES,
    tooLarge: describeRejection('too_large'),
    wrongType: describeRejection('mime_not_allowed'),
  };
  // The script has to stay below the sections: it attaches its handlers as soon as it is read, and
  // element('enter') would be null any earlier. Values are put in unescaped, which suits numbers
  // and the program's own constants but not text from a phone, such as a file name. The code
  // field's maxlength of 7 is six symbols and the dash, so it has to grow with CODE_LENGTH. The
  // send button starts disabled and is enabled by the script once a file is chosen.
  return `<!doctype html>
<html lang="pt-BR">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="robots" content="noindex,nofollow">
<title>Quenvaris TV — Enviar mídia</title>
<style>${STYLE}</style>
</head>
<body>
<main>
<h1>Quenvaris TV</h1>
<section id="codeStep">
<p>Digite o código exibido na TV</p>
<label for="code">Código de acesso</label>
<input id="code" type="text" maxlength="7" placeholder="ABC-123" autocapitalize="characters" autocomplete="off"
  autocorrect="off" spellcheck="false">
<button id="enter" type="button">Entrar</button>
<p id="codeMessage" class="message" role="status"></p>
<p class="hint">Tentativas restantes: <b id="attempts">${maxAttempts}</b></p>
</section>
<section id="uploadStep" hidden>
<p class="success">Autorizado — envie uma mídia</p>
<label for="file">Foto ou vídeo (até ${MAX_UPLOAD_MB} MB)</label>
<input id="file" type="file" accept="${ALLOWED_UPLOAD_MIME_TYPES.join(',')}">
<button id="send" type="button" disabled>Enviar</button>
<div id="progress" hidden><div id="bar"></div></div>
<p id="uploadMessage" class="message" role="status"></p>
<p class="hint">Este código vale para <b>um único envio</b>.</p>
</section>
<section id="doneStep" hidden>
<p class="success">Mídia enviada!</p>
<p class="hint">Para enviar outra, gere um novo código na TV.</p>
</section>
</main>
<script>
var LIMITS = ${JSON.stringify(limits)};
${SCRIPT}</script>
</body>
</html>
`;
}
