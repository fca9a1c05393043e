import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { unzipSync } from 'fflate'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { connect, type Json } from '#core/data/client.ts'
import { saveFile } from '#core/files/saveFile.ts'
import { toast } from '#core/ui/toast.tsx'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import { downloadAgreementFiles } from '../documents/downloadAgreementFiles.ts'
import type { AgreementFilter } from './agreements.ts'

vi.mock('#core/files/saveFile.ts', () => ({ saveFile: vi.fn() }))

let backend: TestBackend
let ann: TestUser
let vic: TestUser
let cat: TestUser
let workspaceId: string
let folder: string
beforeAll(async () => {
  backend = await openTestBackend()
  folder = await mkdtemp(join(tmpdir(), 'agreements-'))
  backend.context.folder = folder
  ;[ann, vic, cat] = await Promise.all([
    backend.user('ann'),
    backend.user('vic'),
    backend.user('cat'),
  ])
  workspaceId = await backend.workspace(ann, [[vic, 'viewer']])
  await backend.workspace(cat)
  connect(ann.client)
})
afterAll(async () => {
  for (const { client } of [ann, vic, cat]) await client.removeAllChannels()
  await backend.close()
  await rm(folder, { recursive: true })
})

/** An agreement in any state, with those who sign; "+" before a name: has signed. */
async function agreement(title: string, status: string, names: string[], values: object = {}) {
  const { data, error } = await ann.client.rpc('inkseal_add_envelope', {
    p_document: { workspace_id: workspaceId, title, signing_order: 'sequential' },
    p_signers: names.map((name) => {
      const plain = name.replace('+', '')
      return { name: plain, email: `${plain.toLowerCase()}@example.com` }
    }),
  })
  expect(error).toBeNull()
  const { id, signers } = data as { id: string; signers: { id: string }[] }
  const { service } = backend
  await service
    .from('inkseal_documents')
    .update({ status, ...values })
    .eq('id', id)
  for (const [i, name] of names.entries()) {
    if (name.startsWith('+')) {
      await service.from('inkseal_signers').update({ status: 'signed' }).eq('id', signers[i]!.id)
    }
  }
  return id
}

it('tells what waits for whom, and counts and finds in the database', async () => {
  const past = '2020-01-01T00:00:00Z'
  await agreement('Lease', 'in_progress', ['+Olga', 'Ann', 'Piet'], { expires_at: past })
  await agreement('Loan_50%', 'pending', ['Piet'], { tags: ['legal'] })
  await agreement('Loan 500', 'draft', ['Piet'])
  await agreement('Deed', 'completed', ['+Olga'], { document_type: 'deed' })

  const list = async (filter: AgreementFilter, who = ann) => {
    const { data } = await who.client.rpc('inkseal_agreements', {
      p_workspace_id: workspaceId,
      p_filter: filter as Record<string, Json>,
    })
    return data?.map(({ title }) => title).sort()
  }
  const filters: [AgreementFilter, string[]][] = [
    [{ state: 'waiting' }, ['Lease', 'Loan_50%']],
    [{ state: 'overdue' }, ['Lease']],
    [{ state: 'mine' }, ['Lease']],
    [{ text: 'n_50%' }, ['Loan_50%']],
    [{ text: 'olga' }, ['Deed', 'Lease']],
    [{ signer: 'PIET@', status: 'pending' }, ['Loan_50%']],
    [{ signer: 'nobody' }, []],
    [{ tag: 'legal' }, ['Loan_50%']],
    [{ type: 'deed' }, ['Deed']],
  ]
  for (const [filter, titles] of filters)
    expect(await list(filter), JSON.stringify(filter)).toEqual(titles)

  const { data } = await ann.client.rpc('inkseal_agreements', { p_workspace_id: workspaceId })
  const lease = data?.find(({ title }) => title === 'Lease')
  expect(lease).toMatchObject({ waits_for: ['Ann'], signer_count: 3, done_count: 1 })
  const people = await ann.client.rpc('inkseal_waiting_people', { p_workspace_id: workspaceId })
  expect(people.data?.map(({ name, overdue }) => [name, overdue]).sort()).toEqual([
    ['Ann', 1],
    ['Piet', 0],
  ])
  const totalsOf = async (who: TestUser) =>
    (await who.client.rpc('inkseal_agreement_totals', { p_workspace_id: workspaceId })).data
  expect(await totalsOf(ann)).toMatchObject({
    all: 4,
    waiting: 2,
    overdue: 1,
    draft: 1,
    mine: 1,
    tags: { legal: 1 },
  })

  for (const other of [vic, cat]) {
    expect(await list({}, other)).toEqual([])
    expect(await totalsOf(other)).toMatchObject({ all: 0, mine: 0 })
  }
})

it('changes many at once, and nothing for those who may not', async () => {
  const ids = [
    await agreement('A', 'pending', ['Olga'], { tags: ['old', 'both'] }),
    await agreement('B', 'completed', ['+Olga'], { tags: ['old', 'new'] }),
  ]
  const tags = async () =>
    (await ann.client.from('inkseal_documents').select('tags').in('id', ids).order('title')).data
  const rename = { p_workspace_id: workspaceId, p_name: 'old', p_new_name: 'new' }
  await cat.client.rpc('inkseal_rename_tag', rename)
  const rowsOf = ({ client }: TestUser) => client.from('inkseal_documents')
  expect((await rowsOf(cat).delete().in('id', ids).select('id')).data).toEqual([])
  expect((await rowsOf(vic).update({ status: 'voided' }).in('id', ids).select('id')).data).toEqual(
    [],
  )
  expect(await tags()).toEqual([{ tags: ['old', 'both'] }, { tags: ['old', 'new'] }])

  expect((await ann.client.rpc('inkseal_rename_tag', rename)).error).toBeNull()
  expect(await tags()).toEqual([{ tags: ['both', 'new'] }, { tags: ['new'] }])
  // What everyone has signed stays in force.
  const { voidAgreements } = await import('./agreements.ts')
  const chosen = [
    { id: ids[0]!, title: 'A' },
    { id: ids[1]!, title: 'B' },
  ]
  expect(await voidAgreements(chosen)).toEqual([chosen[0]])
})

it('lets only an agreement’s readers into its private channel', async () => {
  const id = await agreement('Secret', 'pending', ['Olga'])
  const enter = ({ client }: TestUser, topic = `inkseal-presence-${id}`) =>
    new Promise<string>((done) =>
      client.channel(topic, { config: { private: true } }).subscribe((status) => done(status)),
    )
  expect(await enter(ann)).toBe('SUBSCRIBED')
  expect(await enter(vic)).toBe('CHANNEL_ERROR')
  expect(await enter(cat)).toBe('CHANNEL_ERROR')
  expect(await enter(ann, `other-presence-${id}`)).toBe('CHANNEL_ERROR')
})

it('packs the files that are there, and names those that are not', async () => {
  const files = ann.client.storage.from('inkseal-documents')
  const withFile = async (title: string, isThere = true) => {
    const path = `${workspaceId}/${crypto.randomUUID()}.pdf`
    if (isThere) await files.upload(path, new Blob([title]), { contentType: 'application/pdf' })
    return agreement(title, 'draft', ['Olga'], {
      file_url: files.getPublicUrl(path).data.publicUrl,
    })
  }
  const ids = [
    await withFile('NDA'),
    await withFile('NDA'),
    await withFile('Gone', false),
    await withFile('Terms: a/b'),
    await agreement('No file', 'draft', ['Olga']),
  ]
  const success = vi.spyOn(toast, 'success')
  const warning = vi.spyOn(toast, 'warning')
  await downloadAgreementFiles(ids)
  const [name, archive] = vi.mocked(saveFile).mock.lastCall!
  expect(name).toMatch(/^Inkseal-Documents-\d{4}-\d\d-\d\d\.zip$/)
  const entries = unzipSync(new Uint8Array(await archive.arrayBuffer()))
  expect(Object.keys(entries)).toEqual(['NDA.pdf', 'NDA (1).pdf', 'Terms_ a_b.pdf'])
  expect(success).toHaveBeenCalledWith('Downloaded 3 files as ZIP')
  expect(warning).toHaveBeenCalledWith('Not in the ZIP', { description: 'Gone' })
})
