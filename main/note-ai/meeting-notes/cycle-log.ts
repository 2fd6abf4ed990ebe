/*
 * Gathers a readable report of one run and hands it to the log buffer, which is flushed under the
 * note's id at the end. The calls follow the run: `start`, a `step` for each answer of the model,
 * then `answer` or `failure`, and `end` last. One instance belongs to one run, as it holds that
 * run's buffer, start time and step number.
 */
import type { StepResult, ToolSet } from 'ai';
import { CycleLogBuffer, formatEditorState, isMeetingNotesLogOn } from '#main/documents/debug-log.ts';
import type { RichTextValue } from '#shared/rich-text/value.ts';
import type { ModelPrompt } from '../summaries/summary-prompt.ts';
import type { InitialDocument } from './prompt.ts';

const SEPARATOR = '═'.repeat(55);

/**
 * Never throws for a circular object or a bigint, which `JSON.stringify` refuses; those are
 * written with `String`. It gives undefined for undefined, so `json(undefined)` becomes the text
 * `undefined`.
 */
function json(value: unknown): string {
  try {
    return JSON.stringify(value, null, 2) ?? String(value);
  } catch {
    return String(value);
  }
}

interface CycleStart {
  noteId: string;
  modelId: string;
  reviewMode: boolean;
  document: RichTextValue;
  initialRead: InitialDocument;
  prompt: ModelPrompt;
}

/** What one run of the notetaker read, was told and did, for those who look for a fault in it. */
export class CycleLog {
  readonly #buffer = new CycleLogBuffer();
  /**
   * Taken when the object is made, so the duration in `end` also covers what comes before `start`.
   */
  readonly #startedAt = Date.now();
  #steps = 0;

  start({ noteId, modelId, reviewMode, document, initialRead, prompt }: CycleStart): void {
    // Asked before anything is formatted, which spares the work of printing the whole document and
    // prompt when the log is off.
    if (!isMeetingNotesLogOn()) return;
    const { system, user } = prompt;
    this.#lines(
      SEPARATOR,
      `CYCLE START: ${new Date().toISOString()}`,
      `note: ${noteId}`,
      `model: ${modelId}`,
    );
    // The temperature is fixed text, not read from the request, so it has to be changed along with
    // it.
    this.#lines('temperature: 0', `reviewMode: ${reviewMode}`, SEPARATOR, '');
    this.#buffer.block(`DOC STATE BEFORE (${document.length} nodes)`, formatEditorState(document));
    this.#buffer.block(`RICHTEXTREAD OUTPUT (${initialRead.nodeCount} nodes)`, json(initialRead));
    this.#buffer.block(`SYSTEM PROMPT (${system.length} chars)`, system);
    this.#buffer.block(`USER MESSAGE (${user.length} chars)`, user);
  }

  step({ finishReason, usage, reasoningText, text, toolCalls, toolResults }: StepResult<ToolSet>): void {
    if (!isMeetingNotesLogOn()) return;
    // Steps are numbered from 0, and only those that are logged count.
    this.#lines(`── STEP ${this.#steps++} ──`, `finishReason: ${finishReason}`, `usage: ${json(usage)}`);
    if (reasoningText) this.#lines('reasoning:', reasoningText);
    if (text.trim()) this.#lines('text:', text.trim());
    if (toolCalls.length > 0) this.#lines('toolCalls:');
    for (const { toolName, input } of toolCalls) this.#lines(`  - ${toolName}:`, json(input));
    if (toolResults.length > 0) this.#lines('toolResults:');
    for (const { toolName, output } of toolResults) this.#lines(`  - ${toolName}:`, json(output));
    this.#lines('');
  }

  answer(text: string, document: RichTextValue): void {
    if (!isMeetingNotesLogOn()) return;
    this.#buffer.block('FINAL ASSISTANT TEXT', text || '(no text — tool-only response)');
    this.#buffer.block(`DOC STATE AFTER (${document.length} nodes)`, formatEditorState(document));
  }

  failure({ name, message, stack }: Error): void {
    // An abort is told by the error's name alone and gets no stack; any other error is written
    // with its message and stack.
    if (name === 'AbortError') this.#buffer.block('CYCLE ABORTED', '(user or timeout cancelled the cycle)');
    else this.#buffer.block('CYCLE ERROR', `${name}: ${message}\n${stack}`);
  }

  end(noteId: string): void {
    const duration = Date.now() - this.#startedAt;
    this.#lines(SEPARATOR, `CYCLE END: ${new Date().toISOString()} (duration: ${duration}ms)`, SEPARATOR, '');
    this.#buffer.flush(noteId);
  }

  #lines(...lines: string[]): void {
    for (const line of lines) this.#buffer.line(line);
  }
}
