/** Does what concerns the same thing one after the other, in the order in which it was asked for. */
export class InOrder {
  /** What was begun last, by the thing's name. */
  readonly #last = new Map<string, Promise<unknown>>();

  async run<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
    const working = (this.#last.get(name) ?? Promise.resolve()).then(work);
    const settled = working.catch(() => {});
    this.#last.set(name, settled);
    try {
      return await working;
    } finally {
      if (this.#last.get(name) === settled) this.#last.delete(name);
    }
  }
}
