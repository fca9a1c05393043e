import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let documentId: string
const [ada, bo, cy] = [crypto.randomUUID(), crypto.randomUUID(), crypto.randomUUID()]

const person = (id: string, name: string, order_position: number) => ({
  id,
  name,
  email: `${name}@example.com`,
  role: 'signer',
  auth_method: 'email',
  order_position,
})
const writeSigners = async (who: TestUser, signers: object[], more: object = {}) =>
  (
    await who.client.rpc('inkseal_write_signers', {
      p_document_id: documentId,
      p_signers: signers as never,
      ...more,
    })
  ).error?.message

/** "parallel: ada 0, bo 1" */
async function stored(): Promise<string> {
  const { data } = await ann.client
    .from('inkseal_documents')
    .select('signing_order, inkseal_signers (name, order_position)')
    .eq('id', documentId)
    .single()
  const signers = data!.inkseal_signers.map((one) => `${one.name} ${one.order_position}`)
  return `${data!.signing_order}: ${signers.sort().join(', ')}`
}

beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  const workspace_id = await backend.workspace(ann)
  const { data, error } = await ann.client
    .from('inkseal_documents')
    .insert({ workspace_id, title: 'Lease', file_url: 'lease.pdf', signing_order: 'parallel' })
    .select('id')
    .single()
  if (error) throw error
  documentId = data.id
})
afterAll(() => backend.close())

it('writes signers and their order together, or neither', async () => {
  const whole = { p_is_whole: true }
  expect(await writeSigners(ann, [person(ada, 'ada', 0), person(bo, 'bo', 0)], whole)).toBe(
    undefined,
  )
  expect(await stored()).toBe('parallel: ada 0, bo 0')

  // An order alone leaves names as they are, and others where they stand.
  const order = { p_signing_order: 'sequential' }
  expect(await writeSigners(ann, [{ id: bo, order_position: 1 }], order)).toBe(undefined)
  expect(await stored()).toBe('sequential: ada 0, bo 1')

  // The last of them fails: the first has not moved either.
  const half = [
    { id: ada, order_position: 5 },
    { id: cy, order_position: 0 },
  ]
  const parallel = { p_signing_order: 'parallel' }
  expect(await writeSigners(ann, half, parallel)).toMatch('changed meanwhile')
  const stranger = await backend.user('eve')
  expect(await writeSigners(stranger, [{ id: ada, order_position: 5 }], parallel)).toMatch(
    'may not',
  )
  expect(await stored()).toBe('sequential: ada 0, bo 1')

  await backend.service
    .from('inkseal_signers')
    .update({ status: 'signed', signed_at: new Date().toISOString() })
    .eq('id', bo)
  const without = [person(ada, 'ada', 3), person(cy, 'cy', 4)]
  expect(await writeSigners(ann, without, whole)).toBeTruthy()
  expect(await stored()).toBe('sequential: ada 0, bo 1')
})
