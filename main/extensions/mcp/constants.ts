/** How Orvo introduces itself to servers, and to whoever signs its users in. */
export const CLIENT_NAME = 'Orvo';

/** The first start of a command may download the server, over a slow line too. */
export const REFRESH_TIMEOUT_MS = 180_000;
/** For everything that one use of a server takes. Reports and exports take their time. */
export const TOOL_CALL_TIMEOUT_MS = 60_000;
/** Before the first word of an answer. Well below the time after which a chat goes on without any server. */
export const CHAT_CONNECT_TIMEOUT_MS = 10_000;
/** Of that, for a server that the answer is connected to already: one that hangs is connected anew in the rest. */
export const CHAT_RETURN_TIMEOUT_MS = 4_000;
/** Who took so long to list its tools when it was new may well need longer than that the next time. */
export const SLOW_LIST_MS = 1_500;
/** Nobody waits for a server to say goodbye. */
export const GOODBYE_TIMEOUT_MS = 5_000;

/** After its input was closed a program has this time to end by itself, and once more after it was asked to. */
export const PROGRAM_END_MS = 1_500;
/** And its output this time to come to an end with it. */
export const OUTPUT_END_MS = 200;
/** Of what a program complains about, for whoever has to find out why it ended. */
export const COMPLAINTS_LENGTH = 8192;
/** Of one connection, in the log. */
export const MAX_COMPLAINTS = 20;
/** Of one message, and of one reply over the network: a page of a long list has some hundred kilobytes. */
export const MAX_MESSAGE_BYTES = 16 * 1024 * 1024;

/** The largest real servers have some hundred tools. Some list without end. */
export const MAX_LISTED = 1000;
export const MAX_PAGES = 100;
/** Letters of all that a server lists of one kind, as they are kept and shown. */
export const MAX_LIST_LENGTH = 1_000_000;

/** What models accept as the name of a tool. */
export const MAX_TOOL_NAME_LENGTH = 64;
export const MAX_SERVER_PART_LENGTH = 24;

/** A server's own words in what models are told: one line each. */
export const MAX_NAME_LENGTH = 80;
export const MAX_DESCRIPTION_LENGTH = 200;
export const MAX_INSTRUCTIONS_LENGTH = 4000;
/** Of a tool's description where the model has chosen the tool. */
export const MAX_TOOL_DESCRIPTION_LENGTH = 4000;
/** Of the schema of what a tool takes: about 10,000 tokens. */
export const MAX_SCHEMA_LENGTH = 40_000;
/** Members of a schema, however deep. */
export const MAX_SCHEMA_PARTS = 1000;
/** Tools of a server that stand in what the model is told; it finds all others when it searches. */
export const MAX_TOOL_LINES = 100;
/** Of a tool's answer: about 15,000 tokens. */
export const MAX_ANSWER_LENGTH = 50_000;

/** The reply with the archive has to begin by then. */
export const DOWNLOAD_TIMEOUT_MS = 60_000;
