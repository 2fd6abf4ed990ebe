/** The ticket of a click on an advertisement that led to this installation. */
export interface AdHandoff {
  ticket: string;
  /** The account that it counts for; null until somebody signs in. */
  userId: string | null;
  receivedAt: number;
}

/** The click's id and, when known, the browser's. */
export interface AdClick {
  fbc: string;
  fbp?: string;
}

export interface AttributionConnection {
  read(): AdHandoff | null;
  write(handoff: AdHandoff | null): void;
  getUserId(): string | null;
  redeem(ticket: string, userId: string): Promise<Response>;
}

interface RedeemedClick extends AdClick {
  clickedAt: number;
  expiresAt: number;
}

const TICKET = /^[\w-]{16}\.[\w-]{1,1600}\.[\w-]{22}$/;
const CLICK_ID = /^fb\.\d+\.(\d{13})\.[\w-]{1,512}$/;
const BROWSER_ID = /^fb\.\d+\.\d{13}\.\d{1,32}$/;

const ATTRIBUTION_WINDOW_MS = 604_800_000;

/** The service will never take this ticket (again). */
const REFUSED = new Set([400, 409, 410]);

/** Lets a few events of an account name the click that brought it here, for seven days. */
export class MetaRecordingAttribution {
  #connection: AttributionConnection | null = null;
  #handoff: AdHandoff | null = null;
  #earlyTicket: string | null = null;
  #redemption: Promise<RedeemedClick | null> | null = null;

  configure(connection: AttributionConnection): void {
    this.#connection = connection;
    const stored = connection.read();
    this.#handoff = stored && TICKET.test(stored.ticket) ? stored : null;
    if (this.#earlyTicket) this.#setTicket(this.#earlyTicket);
    this.#earlyTicket = null;
    this.bindSelectedAccount();
  }

  /** True for every link of this kind, well formed or not: no window has a use for them. */
  handleLink(url: string, scheme: string): boolean {
    const link = URL.parse(url);
    if (link?.protocol !== `${scheme}:` || link.hostname !== 'marketing') return false;
    const ticket = link.hash.slice(1);
    const isPlain = !link.search && !link.port && !link.username && !link.password;
    if (link.pathname === '/attribution' && isPlain && TICKET.test(ticket)) {
      if (this.#connection) this.#setTicket(ticket);
      else this.#earlyTicket = ticket;
    }
    return true;
  }

  #setTicket(ticket: string): void {
    if (!this.#connection || this.#handoff?.ticket === ticket) return;
    this.#store({ ticket, userId: this.#connection.getUserId(), receivedAt: Date.now() });
  }

  #store(handoff: AdHandoff | null): void {
    if (handoff?.ticket !== this.#handoff?.ticket) this.#redemption = null;
    this.#handoff = handoff;
    this.#connection?.write(handoff);
  }

  clear(): void {
    this.#store(null);
  }

  bindSelectedAccount(): void {
    if (!this.#handoff) return;
    if (Date.now() - this.#handoff.receivedAt >= ATTRIBUTION_WINDOW_MS) {
      this.clear();
      return;
    }
    const userId = this.#connection?.getUserId() ?? null;
    if (this.#handoff.userId === null && userId !== null) this.#store({ ...this.#handoff, userId });
  }

  /** Whether the event of the start (in epoch seconds) should wait for somebody to sign in. */
  waitForLaunchAccount(eventTime: number): boolean {
    this.bindSelectedAccount();
    return (
      this.#handoff?.userId === null && eventTime * 1000 < this.#handoff.receivedAt + ATTRIBUTION_WINDOW_MS
    );
  }

  async identifiers(userId: string, eventTime: number): Promise<AdClick | null> {
    this.bindSelectedAccount();
    const ticket = this.#handoff?.ticket;
    const isStillTheirs = () =>
      this.#handoff !== null &&
      this.#handoff.ticket === ticket &&
      this.#handoff.userId === userId &&
      this.#connection?.getUserId() === userId;
    if (!ticket || !isStillTheirs()) return null;

    this.#redemption ??= this.#redeem(ticket, userId);
    const click = await this.#redemption;
    if (!click || !isStillTheirs()) return null;
    if (eventTime * 1000 >= click.expiresAt) {
      this.clear();
      return null;
    }
    if (eventTime < Math.floor(click.clickedAt / 1000)) return null;
    return { fbc: click.fbc, ...(click.fbp && { fbp: click.fbp }) };
  }

  async #redeem(ticket: string, userId: string): Promise<RedeemedClick | null> {
    let click: RedeemedClick | null = null;
    try {
      const reply = await this.#connection?.redeem(ticket, userId);
      if (reply && REFUSED.has(reply.status) && this.#handoff?.ticket === ticket) this.clear();
      if (reply?.ok) click = clickFrom(await reply.json());
    } catch {
      // The next event asks again.
    }
    if (!click && this.#handoff?.ticket === ticket) this.#redemption = null;
    return click;
  }
}

function clickFrom(body: {
  data?: { fbc?: unknown; fbp?: unknown; expiresAt?: unknown };
}): RedeemedClick | null {
  const { fbc, fbp, expiresAt } = body?.data ?? {};
  const clickedAt = typeof fbc === 'string' ? Number(CLICK_ID.exec(fbc)?.[1]) : Number.NaN;
  if (typeof fbc !== 'string' || expiresAt !== clickedAt + ATTRIBUTION_WINDOW_MS) return null;
  if (fbp === undefined || fbp === null) return { fbc, clickedAt, expiresAt };
  return typeof fbp === 'string' && BROWSER_ID.test(fbp) ? { fbc, fbp, clickedAt, expiresAt } : null;
}

export const metaRecordingAttribution = new MetaRecordingAttribution();
