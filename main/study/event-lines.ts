export interface StreamEvent {
  /** Null where the line came without a name. */
  readonly name: string | null;
  readonly data: string;
}

/** Takes events out of a stream of text that may be cut anywhere. Each line of data is an event of its own. */
export class EventLines {
  #rest = '';
  #name: string | null = null;

  /** The events that are complete now. */
  add(text: string): StreamEvent[] {
    const lines = (this.#rest + text).split('\n');
    this.#rest = lines.pop() ?? '';
    return lines.flatMap((line) => this.#read(line));
  }

  /** What the stream's last line holds, which nothing ends. */
  end(): StreamEvent[] {
    return this.add('\n');
  }

  #read(ended: string): StreamEvent[] {
    const line = ended.replace(/\r$/, '');
    if (line === '') this.#name = null;
    if (line.startsWith('event:')) this.#name = line.slice('event:'.length).trim();
    if (!line.startsWith('data:')) return [];
    const event = { name: this.#name, data: line.slice('data:'.length).trim() };
    this.#name = null;
    return [event];
  }
}
