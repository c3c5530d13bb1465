import { onSubmit } from '/dashboard/page.js';

/** The window of the television, as the links to it name it. */
const NAME = 'television';

onSubmit(document.getElementById('window'), ({ size }) => {
  const [width, height] = size.split(' × ').map(Number);
  const shape = `popup,width=${width},height=${height}`;
  const television = open('', NAME, shape);
  const { outerWidth, innerWidth, outerHeight, innerHeight, menubar, location } = television;
  if (location.href !== 'about:blank' && !menubar.visible) {
    television.resizeTo(width + outerWidth - innerWidth, height + outerHeight - innerHeight);
    return;
  }
  // Nobody can change the size of a tab.
  if (menubar.visible) television.close();
  open('/player', NAME, shape);
});
