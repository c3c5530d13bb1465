/** A map that makes room for a new entry by forgetting the one that was set longest ago. Reading keeps none of them. */
export class BoundedMap<Value> extends Map<string, Value> {
  constructor(
    private readonly capacity: number,
    private readonly onForgotten?: (key: string, value: Value) => void,
  ) {
    super();
  }

  override set(key: string, value: Value): this {
    this.delete(key);
    const [oldest] = this;
    if (oldest && this.size >= this.capacity) {
      this.delete(oldest[0]);
      this.onForgotten?.(...oldest);
    }
    return super.set(key, value);
  }
}
