export const HAS_NATIVE_ANIMATIONS = true;
