// What Orvo uses of the npm package `x11`, which ships no types. Add what you need; its docs folder lists all.
declare module 'x11' {
  import type { EventEmitter } from 'node:events';

  /** An answered request. Returning true from the callback marks an error as handled. */
  export type Answer<T> = (error: XError | null | undefined, value: T) => boolean | undefined;

  // Socket failures share the 'error' event with refused requests. The connection therefore tests
  // `error` for 3 and 8 first, then looks for `syscall` to tell a dead socket from a refusal.
  export interface XError extends Error {
    error: number;
    seq: number;
    badParam: number;
    majorOpcode: number;
    minorOpcode: number;
  }

  /** Fields that an event doesn't have are absent. */
  export interface XEvent {
    type: number;
    name: string;
    /**
     * Looked at last when an event is dispatched. A CreateNotify for child 70 under a watched
     * parent 50 has no `event`, so `parent` leads to the watchers of 50, while `wid` would lead to
     * 70.
     */
    wid: number;
    /** In a ConfigureNotify: the window that changed. */
    wid1?: number;
    rawData: Buffer;
    event?: number;
    parent?: number;
    /**
     * Server time in milliseconds, not wall-clock time. It has 32 bits and wraps after about 49.7
     * days, so compare differences.
     */
    time?: number;
    keycode?: number;
    /** The state of modifiers and buttons. */
    buttons?: number;
    rootx?: number;
    rooty?: number;
    x?: number;
    y?: number;
    width?: number;
    height?: number;
    overrideRedirect?: boolean | number;
    mode?: number;
    detail?: number;
    atom?: number;
    state?: number;
    message_type?: number;
    data?: number[];
    owner?: number;
    requestor?: number;
    selection?: number;
    target?: number;
    /**
     * In a SelectionNotify, 0 means that the owner could not deliver the requested target.
     */
    property?: number;
    /** What changed, in `MappingNotify`: 0 modifiers, 1 keys, 2 pointer buttons. */
    request?: number;
    flags?: number;
    /** Set on events of extensions (`GenericEvent`). */
    extension?: number;
    evtype?: number;
    raw?: Buffer;
  }

  export interface XWindowValues {
    backgroundPixel?: number;
    borderPixel?: number;
    overrideRedirect?: boolean | number;
    /**
     * Replaces this connection's whole mask for the window, so the masks of its watchers are
     * joined first: StructureNotify 131072 | PropertyChange 4194304 gives 4325376. With no watcher
     * left, 0 is sent and the events stop.
     */
    eventMask?: number;
    colormap?: number;
  }

  export interface XProperty {
    /**
     * 0 when the window lacks the property. The request still succeeds then, so a missing property
     * has to be recognised here and not by an error.
     */
    type: number;
    format: number;
    bytesAfter: number;
    /**
     * With format 32, each number takes four bytes: 12 bytes hold three numbers, at offsets 0, 4
     * and 8.
     */
    data: Buffer;
  }

  export interface RandrCrtc {
    x: number;
    y: number;
    width: number;
    height: number;
    output: number[];
  }

  export interface RandrExtension {
    GetScreenResourcesCurrent(
      window: number,
      answer: Answer<{ crtcs: number[]; outputs: number[]; config_timestamp: number }>,
    ): void;
    GetCrtcInfo(crtc: number, configTimestamp: number, answer: Answer<RandrCrtc>): void;
    /**
     * Answers 0 when no output has been made the primary one.
     */
    GetOutputPrimary(window: number, answer: Answer<number>): void;
  }

  export interface ShapeExtension {
    /**
     * `Input` decides where a window takes the pointer, apart from what it shows; clicks outside
     * that region go to whatever lies beneath.
     */
    Kind: Record<'Bounding' | 'Clip' | 'Input', number>;
    Op: Record<'Set' | 'Union' | 'Intersect' | 'Subtract' | 'Invert', number>;
    Rectangles(op: number, kind: number, window: number, x: number, y: number, rectangles: number[][]): void;
    Mask(op: number, kind: number, window: number, x: number, y: number, bitmap: number): void;
    GetRectangles(window: number, kind: number, answer: Answer<{ rectangles: number[][] }>): void;
  }

  export interface XTestExtension {
    KeyPress: number;
    KeyRelease: number;
    ButtonPress: number;
    ButtonRelease: number;
    MotionNotify: number;
    /**
     * For keys, `detail` is a keycode; for motion, 0 makes x and y absolute and 1 relative. `time`
     * is a delay in milliseconds, not a timestamp.
     */
    FakeInput(type: number, detail: number, time: number, root: number, x: number, y: number): void;
  }

  export interface ResourceExtension {
    ClientIdMask: Record<'ClientXID' | 'LocalClientPID', number>;
    QueryClientIds(
      clients: { client: number; mask: number }[],
      answer: Answer<{ client: number; mask: number; value: number[] }[]>,
    ): void;
  }

  export interface XInputExtension {
    /** Null on servers that know the first version only. */
    xi2: { majorVersion: number; minorVersion: number } | null;
    AllMasterDevices: number;
    /**
     * The server delivers raw events only for selections on a root window, whichever window has
     * the focus.
     */
    EventMask: Record<'RawKeyPress' | 'RawKeyRelease' | 'RawButtonPress', number>;
    KeyEventFlags: { KeyRepeat: number };
    /** Replaces what this connection had selected for the device on the window. */
    XISelectEvents(window: number, masks: { deviceId: number; mask: number }): void;
  }

  export interface XkbExtension {
    UseCoreKbd: number;
    GetState(device: number, answer: Answer<{ group: number }>): void;
  }

  export interface Extensions {
    xinput: XInputExtension;
    xkb: XkbExtension;
    res: ResourceExtension;
    randr: RandrExtension;
    shape: ShapeExtension;
    xtest: XTestExtension;
  }

  // Requests without an answer return before the server has seen them, so a refusal surfaces later
  // as an 'error' event. Node throws when that event has no listener.
  export interface XClient extends EventEmitter {
    readonly atoms: Record<string, number>;
    /**
     * Only reserves a number on the client's side; nothing exists on the server until a request
     * such as CreateWindow uses it.
     */
    AllocID(): number;
    require<N extends keyof Extensions>(
      name: N,
      answer: (error: Error | null | undefined, extension: Extensions[N]) => void,
    ): void;
    sync(): Promise<void>;
    terminate(): void;

    /**
     * With `onlyIfExists` set, an unknown name answers 0; without it, the server creates the atom.
     */
    InternAtom(onlyIfExists: boolean, name: string, answer: Answer<number>): void;
    GetAtomName(atom: number, answer: Answer<string>): void;
    /**
     * Offset and length count units of four bytes, whatever the format. Type 0 accepts any type;
     * with another type that doesn't match, the data comes back empty.
     */
    GetProperty(
      remove: number,
      window: number,
      property: number,
      type: number,
      longOffset: number,
      longLength: number,
      answer: Answer<XProperty>,
    ): void;
    ChangeProperty(
      mode: number,
      window: number,
      property: number,
      type: number,
      format: number,
      data: Buffer | string | number[],
    ): void;
    DeleteProperty(window: number, property: number): void;

    CreateWindow(
      id: number,
      parent: number,
      x: number,
      y: number,
      width: number,
      height: number,
      borderWidth?: number,
      depth?: number,
      windowClass?: number,
      visual?: number,
      values?: XWindowValues,
    ): void;
    ChangeWindowAttributes(window: number, values: XWindowValues): void;
    DestroyWindow(window: number): void;
    MapWindow(window: number): void;
    ReparentWindow(window: number, parent: number, x: number, y: number): void;
    UnmapWindow(window: number): void;
    RaiseWindow(window: number): void;
    MoveResizeWindow(window: number, x: number, y: number, width: number, height: number): void;
    /**
     * Children come in stacking order, the bottom one first.
     */
    QueryTree(window: number, answer: Answer<{ root: number; parent: number; children: number[] }>): void;
    GetWindowAttributes(
      window: number,
      answer: Answer<{ mapState: number; overrideRedirect: number; myEventMasks: number }>,
    ): void;
    /** What a window shows; `format` 2 gives whole pixels. */
    GetImage(
      format: number,
      window: number,
      x: number,
      y: number,
      width: number,
      height: number,
      planeMask: number,
      answer: Answer<{ depth: number; data: Buffer }>,
    ): void;
    /**
     * The position is relative to the parent, so a place on the screen needs TranslateCoordinates
     * to the root.
     */
    GetGeometry(
      window: number,
      answer: Answer<{ xPos: number; yPos: number; width: number; height: number; depth: number }>,
    ): void;
    TranslateCoordinates(
      source: number,
      destination: number,
      x: number,
      y: number,
      answer: Answer<{ destX: number; destY: number; child: number }>,
    ): void;

    SendEvent(destination: number, propagate: number, eventMask: number, event: object): void;
    SendClientMessage(
      destination: number,
      window: number,
      type: number,
      format: number,
      data: number[],
      eventMask?: number,
    ): void;

    /**
     * The server refuses a window that isn't viewable with error 8, which the connection ignores
     * because the window may be hidden before the request arrives.
     */
    SetInputFocus(window: number, revertTo: number): void;
    GetInputFocus(answer: Answer<{ revertTo: number; focus: number }>): void;
    QueryPointer(
      window: number,
      answer: Answer<{ rootX: number; rootY: number; child: number; keyMask: number }>,
    ): void;
    /**
     * 32 bytes with one bit for each keycode: keycode 38 is bit 6 of byte 4.
     */
    QueryKeymap(answer: Answer<Buffer>): void;
    GetKeyboardMapping(first: number, count: number, answer: Answer<number[][]>): void;
    GetModifierMapping(answer: Answer<number[][]>): void;
    /**
     * Modifiers must match exactly, so a grab doesn't fire while Caps Lock is on unless that
     * combination is grabbed as well. A combination held by another client is refused.
     */
    GrabKey(
      window: number,
      ownerEvents: number,
      modifiers: number,
      keycode: number,
      pointerMode: number,
      keyboardMode: number,
      done?: Answer<void>,
    ): void;
    /**
     * Takes the keycode before the modifiers, the reverse of GrabKey; both are numbers, so the
     * compiler won't notice a swap.
     */
    UngrabKey(window: number, keycode: number, modifiers: number): void;

    CreateColormap(id: number, window: number, visual: number, alloc: number): void;
    CreateGC(id: number, drawable: number, values: object): void;
    PutImage(
      format: number,
      drawable: number,
      context: number,
      width: number,
      height: number,
      x: number,
      y: number,
      leftPad: number,
      depth: number,
      data: Buffer,
    ): void;

    GetSelectionOwner(selection: number, answer: Answer<number>): void;
    SetSelectionOwner(owner: number, selection: number, time?: number): void;
    /**
     * The result comes as a SelectionNotify event to `requestor`, with the data stored in
     * `property` on that window.
     */
    ConvertSelection(
      requestor: number,
      selection: number,
      target: number,
      property: number,
      time?: number,
    ): void;
  }

  export interface XScreen {
    root: number;
    root_visual: number;
    root_depth: number;
    /** Visuals by depth and id; class 4 is the plain one with a colour in each pixel. */
    depths: Record<number, Record<string, { class: number }>>;
    pixel_width: number;
    pixel_height: number;
  }

  export interface XDisplay {
    client: XClient;
    screen: XScreen[];
    /** The bits of a resource's id that count within its client. */
    resource_mask: number;
    min_keycode: number;
    max_keycode: number;
  }

  const x11: {
    createClient(
      options: { display?: string; shm?: boolean },
      ready: (error: Error | undefined, display: XDisplay) => void,
    ): XClient;
    /**
     * Flags to join with `|`. Only one client at a time may select SubstructureRedirect on a
     * window, which is normally the window manager on the root.
     */
    eventMask: Record<
      | 'KeyPress'
      | 'KeyRelease'
      | 'ButtonPress'
      | 'ButtonRelease'
      | 'PointerMotion'
      | 'LeaveWindow'
      | 'Exposure'
      | 'StructureNotify'
      | 'SubstructureNotify'
      | 'SubstructureRedirect'
      | 'FocusChange'
      | 'PropertyChange',
      number
    >;
  };
  export default x11;
}
