const encoder = new TextEncoder();

export const utf8Size = (text: string) => encoder.encode(text).length;
