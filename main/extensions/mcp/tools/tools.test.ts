/*
 * Checks what models are given: tool names that differ and fit their limit, and schemas cut down
 * to known keywords. The inputs put the awkward cases together, such as names without a Latin
 * letter and a definition that refers to itself.
 */
import { expect, test } from 'vitest';
import { toModelSchema } from './input-schema.ts';
import { toToolInfo } from './tool-info.ts';

test('tools of all servers have names of their own, which say where they belong', () => {
  const nameOf = (server: string, tool: string, id = '1') =>
    toToolInfo({ id, name: server }, { name: tool })?.namespacedName ?? '';
  expect(nameOf('Team Docs', 'search pages')).toMatch(/^Team_Docs__search_pages_[0-9a-f]{8}$/);
  // The second differs by the server's id alone. "x!" and "x?" both come down to "x", and the
  // digest over the raw name keeps them apart.
  expect(new Set([nameOf('a', 'x'), nameOf('a', 'x', '2'), nameOf('a', 'x!'), nameOf('a', 'x?')]).size).toBe(
    4,
  );
  expect(nameOf('!!!', '검색')).toMatch(/^mcp__tool_/);
  const long = nameOf('s'.repeat(40), 't'.repeat(100));
  // 24 for the server, 2 for "__", 29 for the tool, 1 for "_" and 8 for the digest make 64.
  expect([long.length, long.indexOf('__')]).toEqual([64, 24]);
  expect(toToolInfo({ id: '1', name: 'a' }, { name: 1 })).toBeUndefined();
});

test('a schema says what every model can read, whatever the server has written', () => {
  const schema = {
    $defs: {
      Page: { type: 'object', properties: { next: { $ref: '#/$defs/Page' }, size: { type: 'int64' } } },
    },
    properties: {
      page: { allOf: [{ $ref: '#/$defs/Page' }], description: 'Where\nto go' },
      tags: { type: ['array', 'null'], items: { type: 'string', format: 'odd' } },
      kind: { const: 'note' },
      id: { anyOf: [{ type: 'string' }, { type: 'integer' }], default: 1 },
      'not a name': { type: 'string' },
    },
    required: ['page', 'not a name', 'missing'],
    anyOf: [{ required: ['page'] }],
  };
  expect(toModelSchema(schema)).toMatchObject({
    type: 'object',
    properties: {
      page: {
        type: 'object',
        description: 'Where to go',
        properties: { next: { type: 'object' }, size: {} },
      },
      tags: { type: 'array', items: { type: 'string' } },
      kind: { enum: ['note'] },
      id: { anyOf: [{ type: 'string' }, { type: 'integer' }] },
    },
    required: ['page'],
  });
  // toMatchObject lets extra keys pass, so what must be gone is looked for in the text.
  expect(JSON.stringify(toModelSchema(schema))).not.toMatch(/ref|int64|odd|not a name/);
  for (const nothing of [undefined, 'x', { type: 'string' }]) {
    expect(toModelSchema(nothing)).toEqual({ type: 'object', properties: {} });
  }
});
