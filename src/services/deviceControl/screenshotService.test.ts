import { expect, test, vi } from 'vitest';

import { createMemoryDevice } from '../../platform/memory';
import { reportScreenshotError, ScreenshotService, uploadScreenshotToApi } from './screenshotService';

test.each([
  [0.8, 80],
  [1, 100],
  [0, 0],
  [55, 55],
])('a quality of %d is %d percent', async (quality, percent) => {
  const asked: number[] = [];
  const service = new ScreenshotService({
    isAvailable: async () => true,
    captureScreen: async (options) => {
      asked.push(options.quality);
      return 'picture';
    },
  });
  expect(await service.captureScreen({ quality })).toMatchObject({ success: true, uri: 'picture' });
  expect(asked).toEqual([percent]);
});

test('a picture that is missing, empty or not to be taken now is no success', async () => {
  const camera = { isAvailable: async () => true, captureScreen: vi.fn(async () => '') };
  const errorOf = async (...parts: ConstructorParameters<typeof ScreenshotService>) => {
    const result = await new ScreenshotService(...parts).captureScreen();
    return result.success ? null : result.errorCode;
  };
  expect(await errorOf(null)).toBe('NOT_AVAILABLE');
  expect(await errorOf(camera)).toBe('CAPTURE_FAILED');
  camera.captureScreen.mockClear();
  expect(await errorOf(camera, () => false)).toBe('NOT_AVAILABLE');
  expect(camera.captureScreen).not.toHaveBeenCalled();
});

test('uploads the picture alone, under an id that cannot leave its place in the path', async () => {
  const { http, server } = createMemoryDevice();
  server.answer(/upload-base64$/, { body: { image_url: 'https://img.example.com/1.jpg' } });
  const result = await uploadScreenshotToApi(
    '../tv 1',
    'request',
    'data:image/jpeg;base64,AAAA',
    'jpg',
    'token',
    'https://api.example.com',
    http,
  );
  expect(result).toEqual({ success: true, imageUrl: 'https://img.example.com/1.jpg' });
  const [request] = server.requests;
  expect(request?.url).toBe('https://api.example.com/api/tvs/..%2Ftv%201/screenshot/upload-base64');
  expect(request?.body instanceof FormData && request.body.get('image_base64')).toBe('AAAA');
});

test('a refused upload gives the reason, and a report that fails is nobody’s trouble', async () => {
  const { http, server } = createMemoryDevice();
  server.answer(/./, { status: 413, body: 'too large' });
  const args = ['tv', 'request'] as const;
  expect(
    await uploadScreenshotToApi(...args, 'AAAA', 'jpg', 'token', 'https://api.example.com', http),
  ).toEqual({
    success: false,
    error: 'HTTP 413: too large',
  });
  server.isReachable = false;
  await reportScreenshotError(...args, 'CAPTURE_FAILED', 'dark', 'token', 'https://api.example.com', http);
});
