import type { PixelCopyScreenshot } from '../nativeServices';

const PICTURES = 'img, video, canvas';

/** A page can't photograph itself, but it can draw itself again, with each of its pictures and films as it stands. */
export const pageScreenshot: PixelCopyScreenshot = {
  isAvailable: async () => true,
  async captureScreen({ quality }) {
    const { innerWidth: width, innerHeight: height } = window;
    const copy = document.createElement('img');
    copy.src = `data:image/svg+xml,${encodeURIComponent(drawPage(width, height))}`;
    await copy.decode();
    return dataOf(copy, width, height, quality / 100).replace(/^data:[^,]*,/, '');
  },
};

/** A drawing may load nothing: whatever it needs stands in it. */
function drawPage(width: number, height: number): string {
  const body = document.body.cloneNode(true);
  if (!(body instanceof HTMLElement)) throw new Error('This page has no body');
  const originals = document.body.querySelectorAll(PICTURES);
  body.querySelectorAll(PICTURES).forEach((picture, index) => {
    const still = document.createElement('img');
    still.className = picture.className;
    still.style.cssText = picture.getAttribute('style') ?? '';
    still.src = stillOf(originals[index]);
    picture.replaceWith(still);
  });
  body.querySelectorAll('script, noscript').forEach((script) => script.remove());
  const rules = [...document.styleSheets].flatMap(({ cssRules }) => [...cssRules]);
  const style = document.createElement('style');
  style.textContent = rules.map(({ cssText }) => cssText).join('\n');
  body.prepend(style);
  const page = new XMLSerializer().serializeToString(body);
  const size = `width="${width}" height="${height}"`;
  return `<svg xmlns="http://www.w3.org/2000/svg" ${size}><foreignObject ${size}>${page}</foreignObject></svg>`;
}

/** Empty while there is nothing to see. */
function stillOf(picture?: Element): string {
  if (picture instanceof HTMLVideoElement) return dataOf(picture, picture.videoWidth, picture.videoHeight);
  if (picture instanceof HTMLImageElement)
    return dataOf(picture, picture.naturalWidth, picture.naturalHeight);
  return picture instanceof HTMLCanvasElement ? dataOf(picture, picture.width, picture.height) : '';
}

function dataOf(picture: CanvasImageSource, width: number, height: number, quality?: number): string {
  if (width === 0 || height === 0) return '';
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  canvas.getContext('2d')?.drawImage(picture, 0, 0, width, height);
  return canvas.toDataURL('image/jpeg', quality);
}
