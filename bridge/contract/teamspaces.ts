import * as v from 'valibot';
import { accountDomain, operation } from './operation.ts';

const spaceId = v.string();

/** Done by the cloud for everybody in the space; failures carry its codes, such as "owner_required". */
export const teamspaces = accountDomain().operations({
  rename: operation([spaceId, v.string()]).answers<void>(),
  delete: operation([spaceId]).answers<void>(),
  /** By an owner, or the member itself, who then leaves. */
  removeMember: operation([spaceId, v.string()]).answers<void>(),
});
