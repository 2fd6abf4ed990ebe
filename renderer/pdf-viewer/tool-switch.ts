import { type AnnotationTool, CURSOR } from './annotation-tools.ts';

/** Asks the toolkit for a tool. It throws when the toolkit refuses; the confirmation comes as an event, later. */
type AskForTool<Request> = (tool: AnnotationTool, request?: Request) => void;

/** The toolkit takes one change of tool after the other: what is asked for meanwhile waits, and only the last counts. */
export class ToolSwitch<Request = unknown> {
  readonly #ask: AskForTool<Request>;
  #desired: AnnotationTool = CURSOR;
  #applied: AnnotationTool = CURSOR;
  #isInFlight = false;

  constructor(ask: AskForTool<Request>) {
    this.#ask = ask;
  }

  get applied(): AnnotationTool {
    return this.#applied;
  }

  choose(tool: AnnotationTool): void {
    this.#desired = tool;
    if (!this.#isInFlight && this.#applied !== tool) this.#request(tool);
  }

  /** For a tool with something to edit in it, which can't wait. */
  chooseAtOnce(tool: AnnotationTool, request: Request): void {
    this.#desired = tool;
    this.#request(tool, request);
  }

  /** True when the confirmed tool is the one that the user wants. */
  confirm(tool: AnnotationTool): boolean {
    this.#applied = tool;
    this.#isInFlight = false;
    if (this.#desired === tool) return true;
    this.#request(this.#desired);
    return false;
  }

  reset(): void {
    this.#desired = CURSOR;
    this.#applied = CURSOR;
    this.#isInFlight = false;
  }

  #request(tool: AnnotationTool, request?: Request): void {
    this.#isInFlight = true;
    try {
      this.#ask(tool, request);
    } catch (error) {
      this.#isInFlight = false;
      console.error('Failed to switch the annotation tool:', error);
    }
  }
}
