/** Runs operations one after the other, in the order in which they were asked for, whatever becomes of each. */
export class InTurn {
  private last: Promise<unknown> = Promise.resolve();

  run<T>(operation: () => Promise<T>): Promise<T> {
    const turn = this.last.then(operation, operation);
    this.last = turn;
    return turn;
  }
}
