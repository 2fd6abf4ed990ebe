/**
 * What a plugin's page sees of Orvo: the object `orvo`. The core serves this script before the page's own. Each member
 * sends one request over the page's only socket, and the core judges it; nothing here is trusted.
 *
 * Messages are JSON. One that carries bytes has them behind its text, whose length comes first.
 */
{
  // biome-ignore lint/suspicious/noExplicitAny: plugins are plain JavaScript, and the core checks what they send.
  type Any = any;
  // A handler that is missing is skipped.
  type Handlers = Partial<Record<string, (value?: Any) => void>>;

  // Calls by id, until their answer comes or the connection ends. Streams take their ids from the
  // same counter, so no id stands for both.
  const waiting = new Map<string, { resolve: (value: Any) => void; reject: (error: Error) => void }>();
  const streams = new Map<string, { requestId: string; hear: (message: Any) => void }>();
  /** By event. An object for each subscription: the same function may be there twice. */
  const subscriptions = new Map<string, Set<{ callback: (data: Any) => void }>>();
  const RECONNECT_MS = 1000;
  let lastId = 0;
  // Holds the promise, not the socket, so that messages sent while it is still opening share one
  // connection. It is undefined before the first use and after each close.
  let connection: Promise<WebSocket> | undefined;

  const connect = (): Promise<WebSocket> => {
    connection ??= new Promise((resolve, reject) => {
      // The window's name, which the surrounding frame has set to the key, goes along as the
      // subprotocol.
      const socket = new WebSocket(`ws://${location.host}/orvo`, window.name);
      // `receive` reads the bytes at once; the default, a Blob, could be read only asynchronously.
      socket.binaryType = 'arraybuffer';
      socket.onopen = () => {
        // The core has forgotten them together with the last connection. Nobody waits for these answers.
        for (const event of subscriptions.keys()) {
          // These go out before the promise resolves, and so before any message that waits for the
          // connection. The empty id matches no entry in `waiting`, so `receive` drops the
          // answers.
          socket.send(JSON.stringify({ type: 'call', id: '', method: 'events:subscribe', params: event }));
        }
        resolve(socket);
      };
      socket.onmessage = ({ data }) => receive(data);
      socket.onclose = () => {
        connection = undefined;
        const error = new Error('Orvo has ended the connection');
        // Has an effect only if the socket never opened; a promise that is already resolved
        // ignores it.
        reject(error);
        for (const call of waiting.values()) call.reject(error);
        for (const { hear } of streams.values()) {
          hear({ type: 'error', error: { code: 'PROXY_ERROR', message: error.message } });
        }
        waiting.clear();
        streams.clear();
        // Only subscriptions need a connection of their own accord; otherwise the next message
        // opens one. If an attempt fails, its own `onclose` plans the next.
        if (subscriptions.size > 0) setTimeout(() => connect().catch(() => {}), RECONNECT_MS);
      };
    });
    return connection;
  };

  const send = async (message: object, bytes?: Uint8Array): Promise<void> => {
    const socket = await connect();
    const text = JSON.stringify(message);
    if (!bytes) return socket.send(text);
    const head = new TextEncoder().encode(text);
    // Four bytes of length, big-endian, then the text, then the bytes. A text of 30 bytes with 5
    // bytes behind it makes 39, and the bytes start at 34. The length counts encoded bytes, not
    // characters, so the text is encoded first.
    const whole = new Uint8Array(4 + head.length + bytes.length);
    new DataView(whole.buffer).setUint32(0, head.length);
    whole.set(head, 4);
    whole.set(bytes, 4 + head.length);
    socket.send(whole);
  };

  const receive = (data: string | ArrayBuffer) => {
    let bytes: Uint8Array | undefined;
    let text = data;
    if (typeof text !== 'string') {
      const length = new DataView(text).getUint32(0);
      // A view of the received buffer from behind the text to its end, without a copy.
      bytes = new Uint8Array(text, 4 + length);
      text = new TextDecoder().decode(new Uint8Array(text, 4, length));
    }
    const { type, id, value, message, event } = JSON.parse(text);
    if (type === 'event') {
      // The set calls a function once even if it is subscribed twice. It is also a snapshot, so
      // callbacks may subscribe or unsubscribe meanwhile.
      const heard = new Set([...(subscriptions.get(event) ?? [])].map(({ callback }) => callback));
      for (const callback of heard) callback(value);
    } else if (type === 'stream') {
      if (bytes) message.chunk = bytes;
      const stream = streams.get(id);
      // Removed before the handler hears of it, so that a `cancel` from within `onEnd` or
      // `onError` sends nothing more.
      if (message.type === 'end' || message.type === 'error') streams.delete(id);
      stream?.hear(message);
    } else {
      if (bytes) value.data = bytes;
      // An id that nobody waits for gives undefined, and the answer is dropped.
      const call = waiting.get(id);
      waiting.delete(id);
      if (type === 'result') call?.resolve(value);
      else call?.reject(new Error(message));
    }
  };

  const call = (method: string, params?: Any): Promise<Any> =>
    new Promise((resolve, reject) => {
      const id = String(++lastId);
      // Entered before sending, so that an answer or a lost connection finds it. When connecting
      // fails, both `onclose` and the `catch` below reject; the second has no effect.
      waiting.set(id, { resolve, reject });
      const bytes = params?.data instanceof ArrayBuffer ? new Uint8Array(params.data) : params?.data;
      // JSON can't carry bytes, so for this one method they travel behind the text, with null in
      // their place. Other methods send their parameters as they are.
      const hasBytes = method === 'files:attach' && bytes instanceof Uint8Array;
      send(
        { type: 'call', id, method, params: hasBytes ? { ...params, data: null } : params },
        hasBytes ? bytes : undefined,
      ).catch(reject);
    });

  const stream = (kind: string, request: Any, handlers: Handlers = {}) => {
    const id = String(++lastId);
    const hear = (message: Any) => {
      if (message.type === 'start') handlers.onStart?.(message.meta);
      else if (message.type === 'chunk') handlers.onChunk?.(message.chunk);
      else if (message.type === 'segment') handlers.onSegment?.(message.segment);
      else if (message.type === 'progress') handlers.onProgress?.(message.progress);
      else if (message.type === 'end') handlers.onEnd?.(message.result);
      else handlers.onError?.(message.error);
    };
    streams.set(id, { requestId: request?.requestId, hear });
    send({ type: 'stream', id, kind, request }).catch((error) => {
      // A lost connection has already told the handlers and emptied `streams`. The check keeps
      // `onError` from being called twice for it.
      if (streams.delete(id)) hear({ type: 'error', error: { code: 'PROXY_ERROR', message: error.message } });
    });
    return {
      cancel() {
        // From here on messages for this stream find no entry and reach no handler. A second
        // `cancel`, or one after the end, does nothing.
        if (streams.delete(id)) void send({ type: 'cancel', id }).catch(() => {});
      },
    };
  };

  /** Joins the pieces in which a model's answer came. */
  const readAnswer = (text: string) => {
    const answer: { text: string; finishReason: string | null; toolCalls?: Any[] } = {
      text: '',
      finishReason: null,
    };
    const toolCalls = new Map<unknown, Any>();
    for (const line of text.split(/\r?\n/)) {
      if (!line.startsWith('data: ')) continue;
      let choice: Any;
      try {
        choice = JSON.parse(line.slice(6).trim()).choices?.[0];
      } catch {
        // Among others the closing `[DONE]` of such a stream, which is no JSON.
        continue;
      }
      if (!choice) continue;
      const { delta, message } = choice;
      // Pieces come in `delta`, an answer given whole in `message`.
      const content = typeof delta?.content === 'string' ? delta.content : message?.content;
      if (typeof content === 'string') answer.text += content;
      if (choice.finish_reason) answer.finishReason = choice.finish_reason;
      for (const piece of [...(delta?.tool_calls ?? []), ...(message?.tool_calls ?? [])]) {
        // Of one call come its name first and then its arguments, letter by letter.
        const key = piece.index ?? piece.id ?? toolCalls.size;
        const known = toolCalls.get(key);
        // The copy makes sure that there is a `function` object for later pieces to add to, even
        // if this one brings none.
        if (!known) toolCalls.set(key, { ...piece, function: { ...piece.function } });
        else {
          known.id ??= piece.id;
          known.function.name ??= piece.function?.name;
          // '{"a"' followed by ':1}' becomes '{"a":1}'. Id and name are taken once, but arguments
          // are appended.
          known.function.arguments = (known.function.arguments ?? '') + (piece.function?.arguments ?? '');
        }
      }
    }
    if (toolCalls.size > 0) answer.toolCalls = [...toolCalls.values()];
    return answer;
  };

  // Plugins find the code in the error's `name`.
  const failure = (code: string, message: string) => Object.assign(new Error(message), { name: code });

  // Runs a stream to its end and gives the joined answer as one promise. The pieces are kept
  // undecoded until then.
  const complete = (request: Any): Promise<Any> =>
    new Promise((resolve, reject) => {
      const { requestId, model = 'auto', messages, temperature, maxTokens, tools } = request;
      const body = JSON.stringify({
        model,
        messages,
        stream: true,
        temperature,
        max_completion_tokens: maxTokens,
        tools,
      });
      const chunks: Uint8Array[] = [];
      let status = 200;
      const headers = { 'content-type': 'application/json' };
      stream(
        'ai',
        { requestId, endpoint: 'chat.completions', model, method: 'POST', headers, body },
        {
          onStart: (meta) => {
            status = meta.status;
          },
          onChunk: (chunk) => chunks.push(chunk),
          onEnd: () => {
            // What came is no answer but why there is none.
            if (status >= 400) return reject(failure('PROXY_ERROR', `The model has refused (${status})`));
            const decoder = new TextDecoder();
            // With `stream: true` the decoder holds back a character that is split between two
            // chunks, such as the two bytes of 'é'. The last `decode` gives out what remains.
            const text = chunks.map((chunk) => decoder.decode(chunk, { stream: true })).join('');
            resolve(readAnswer(text + decoder.decode()));
          },
          onError: ({ code, message }) => reject(failure(code, message)),
        },
      );
    });

  const subscribe = async (event: string, callback: (data: Any) => void) => {
    const heard = subscriptions.get(event) ?? new Set();
    subscriptions.set(event, heard);
    const own = { callback };
    // Already now: whoever changes a callback takes the old one away while the new one is on its way.
    heard.add(own);
    const unsubscribe = () => {
      // A second call finds nothing to delete and stops here. While others still listen to the
      // event, the core isn't told.
      if (!heard.delete(own) || heard.size > 0) return;
      // Otherwise the next connection would subscribe to the event again.
      subscriptions.delete(event);
      void call('events:unsubscribe', event).catch(() => {});
    };
    try {
      await call('events:subscribe', event);
    } catch (error) {
      unsubscribe();
      throw error;
    }
    return unsubscribe;
  };

  // `members('folders', ['move'])` gives an object whose `move(params)` calls `folders:move`.
  const members = (domain: string, names: string[]) =>
    Object.fromEntries(names.map((name) => [name, (params?: Any) => call(`${domain}:${name}`, params)]));

  const streamAi = (request: Any, handlers?: Handlers) => stream('ai', request, handlers);
  const orvo = {
    storage: {
      get: (key: string) => call('storage:get', { key }),
      // `void` drops the core's answer, so plugins get undefined.
      set: async (key: string, value: unknown) => void (await call('storage:set', { key, value })),
      delete: async (key: string) => void (await call('storage:delete', { key })),
      list: () => call('storage:list'),
    },
    state: members('state', ['getActiveNoteSummary']),
    events: { subscribe },
    actions: { invoke: (action: string, payload: unknown) => call('actions:invoke', { action, payload }) },
    ai: {
      models: { list: () => call('ai:models:list') },
      stream: streamAi,
      chat: { stream: streamAi },
      complete,
      summarize: (request: Any) => call('ai:summarize', request),
    },
    notes: {
      ...members('notes', ['listFolders', 'create', 'select', 'update', 'delete', 'setMemo', 'getMemo']),
      ...members('notes', ['setSummary', 'appendTranscriptLine', 'listComponents', 'getComponent']),
      ...members('notes', ['upsertComponent', 'deleteComponent']),
      // Without an argument an empty object is sent; undefined would be missing from the JSON
      // altogether.
      list: (params: Any = {}) => call('notes:list', params),
      getContent: (noteId: number) => call('notes:getContent', { noteId }),
    },
    folders: members('folders', ['create', 'rename', 'move', 'delete']),
    recording: members('recording', ['start', 'stop', 'getStatus']),
    transcription: {
      transcribeFile: (request: Any, handlers?: Handlers) => stream('file', request, handlers),
      transcribeNote: (request: Any, handlers?: Handlers) => stream('note', request, handlers),
    },
    files: members('files', ['attach', 'list', 'read', 'delete']),
    settings: { get: (key: string) => call('settings:get', { key }), list: () => call('settings:list') },
  };
  // Defined this way, the property can be neither reassigned nor deleted by the page's scripts,
  // though the object in it can still be changed.
  Object.defineProperty(globalThis, 'orvo', { value: orvo, enumerable: true });
}
