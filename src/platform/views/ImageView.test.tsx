// @vitest-environment happy-dom
import { cleanup, render } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';

import { ImageView } from './ImageView.android';

const file = { content: '' };

/** As the module does, it keeps what it has decoded under the address, and knows a file by no other name. */
vi.mock('expo-image', () => {
  const decoded = new Map<string, string>();
  return {
    Image: ({ source }: { source: string | { uri: string } }) => {
      const address = typeof source === 'string' ? source : source.uri;
      const picture = decoded.get(address) ?? file.content;
      decoded.set(address, picture);
      return <span>{`${new URL(address).pathname}: ${picture}`}</span>;
    },
  };
});

afterEach(cleanup);

test('a file that has taken the place of another is seen', () => {
  const show = (version: string) => {
    file.content = version;
    const { container } = render(<ImageView source="file:///pão.jpg" version={version} fit="contain" />);
    return container.textContent;
  };
  expect([show('old 100%'), show('new')]).toEqual(['/p%C3%A3o.jpg: old 100%', '/p%C3%A3o.jpg: new']);
});
