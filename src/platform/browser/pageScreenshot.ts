import type { PixelCopyScreenshot } from '../nativeServices';

/** A page can't photograph itself, but it can draw its pictures and films again where they stand. */
export const pageScreenshot: PixelCopyScreenshot = {
  isAvailable: async () => true,
  async captureScreen({ quality }) {
    const canvas = document.createElement('canvas');
    canvas.width = window.innerWidth;
    canvas.height = window.innerHeight;
    const context = canvas.getContext('2d');
    if (!context) throw new Error('This browser draws no pictures');
    context.fillRect(0, 0, canvas.width, canvas.height);
    for (const element of document.querySelectorAll<HTMLImageElement | HTMLVideoElement>('img, video')) {
      const { x, y, width, height } = element.getBoundingClientRect();
      context.drawImage(element, x, y, width, height);
    }
    return canvas.toDataURL('image/jpeg', quality / 100).replace(/^data:[^,]*,/, '');
  },
};
