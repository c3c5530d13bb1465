/** Whether animations can run beside the logic's own thread. */
export const HAS_NATIVE_ANIMATIONS = false;
