import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend } from '../../../../../tests/ground/backend.ts'
import { normalizeAccessConfig, resolveAccessRole } from './access.ts'

const stored = {
  people: [
    { email: ' Ada@Acme.com ', role: 'employee', name: ' ', addedAt: '2027-01-01' },
    { email: 'no address', role: 'editor' },
    { email: 'eve@acme.com', role: null },
    { email: 'ada@acme.com', role: 'admin', name: ' Ada ' },
  ],
  domainRules: [
    { domain: ' ACME.com', role: 'auditor' },
    { domain: 'fund.com', role: 'admin' },
    { domain: '@fund.com', role: 'investor' },
  ],
  defaultRole: 'investor',
}
const config = normalizeAccessConfig(stored)

it('keeps one usable entry per address and domain', () => {
  expect(config).toEqual({
    people: [{ email: 'ada@acme.com', role: 'admin', name: 'Ada' }],
    domainRules: [{ domain: 'acme.com', role: 'auditor' }],
    defaultRole: 'investor',
  })
  expect(normalizeAccessConfig(null)).toEqual({ people: [], domainRules: [] })
})

let backend: Awaited<ReturnType<typeof openTestBackend>>
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

it.each([
  ['ada@acme.com', 'admin', 'person'],
  ['eve@acme.com', 'auditor', 'domain'],
  ['lp@fund.com', 'investor', 'default'],
  [null, 'investor', 'default'],
])('gives %s the role %s, and so does the database', async (email, role, source) => {
  expect(resolveAccessRole(config, email)).toEqual({ role, source })
  const { rows } = await backend.context.engine.asOwner((db) =>
    db.query('select app.access_level($1::jsonb, $2) as role', [JSON.stringify(stored), email]),
  )
  expect(rows).toEqual([{ role }])
})
