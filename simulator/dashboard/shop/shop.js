import { make, onState } from '/dashboard/page.js';

const { good } = document.forms.price.elements;

onState(({ goods }) => {
  const chosen = good.value;
  const options = goods.map(({ id, name, price }) =>
    make('option', `${name}: R$ ${price.toFixed(2).replace('.', ',')}`, { value: id }),
  );
  // Nothing changes under the hands of who chooses.
  if (good === document.activeElement || good.textContent === options.map((each) => each.text).join(''))
    return;
  good.replaceChildren(...options);
  if (chosen) good.value = chosen;
});
