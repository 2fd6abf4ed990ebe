/*
 * Declares two calls, open to inside callers only and answering nothing, that report page views
 * and named events.
 */
import * as v from 'valibot';
import { operation, programDomain } from './operation.ts';

/**
 * Values stay flat: null passes, but a nested object, a list or an explicit undefined doesn't
 * match.
 */
const properties = v.record(v.string(), v.nullable(v.union([v.string(), v.number(), v.boolean()])));
export type EventProperties = v.InferInput<typeof properties>;

const pageTitle = v.string();
const pageLocation = v.string();
const eventName = v.string();

export const analytics = programDomain({ insideOnly: true }).operations({
  trackPageView: operation([pageTitle, pageLocation]).answers<void>(),
  trackCustomEvent: operation([eventName, v.optional(properties)]).answers<void>(),
});
