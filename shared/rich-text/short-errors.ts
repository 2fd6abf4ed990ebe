import { Scrubber } from 'slate';

/**
 * The editor's library writes the whole document into its error messages, and the framework above it asks for nodes
 * that may not exist on every edit. In a long note that took longer than anything else; besides, a note's text has
 * no place in a log.
 */
Scrubber.setScrubber((key, value) => (key === '' ? '(document)' : value));
