/*
 * Checks that an id, a public address or a link stays bound to those who first had it, even after
 * its record is deleted or when another kind of record takes the same id. Two users with a
 * workspace each share one backend: Ann holds something first, then Eve, or Ann herself, tries to
 * take it again. Users act through their own clients, so their rights apply, while the service
 * client and the owner prepare and inspect what lies beyond them. The last test bounds how many
 * former ids are kept.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let eve: TestUser
/**
 * Ann's workspace is named like the column so that it can go into rows in short form; hers is
 * Eve's.
 */
let workspace_id: string
let hers: string
beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  eve = await backend.user('eve')
  workspace_id = await backend.workspace(ann)
  hers = await backend.workspace(eve)
})
afterAll(() => backend.close())

/**
 * The code for insufficient privilege. Matching on it alone keeps a refusal apart from, say, a
 * duplicate key.
 */
const refused = { error: { code: '42501' } }

it('keeps a mailing with its sender, whoever knows its id', async () => {
  const id = crypto.randomUUID()
  const mailing = { id, workspace_id, app: 'heraldo', subject: 'News', html: '', from_name: 'Ann' }
  await backend.service.from('mailings').insert(mailing).throwOnError()
  // Eve's audience takes the very id of Ann's mailing. The insert succeeds, as the two live in
  // different tables, so the mix-up could only come later, when the audience is used.
  const list = { id, workspace_id: hers, name: 'Mine', double_optin: true }
  await eve.client.from('heraldo_audiences').insert(list).throwOnError()
  const reader = { workspace_id: hers, email: 'reader@example.com' }
  const { data } = await eve.client
    .from('heraldo_subscribers')
    .insert(reader)
    .select('id')
    .single()
    .throwOnError()
  const added = { p_audience_id: id, p_subscriber_ids: [data.id] }
  await eve.client.rpc('heraldo_add_to_audience', added).throwOnError()
  const mailings = backend.service.from('mailings').select('workspace_id, from_name, subject')
  // Ann's mailing is compared in full and must be unchanged. What Eve's call brought about has to
  // be a second mailing in her own workspace.
  expect((await mailings.order('created_at')).data).toEqual([
    { workspace_id, from_name: 'Ann', subject: 'News' },
    expect.objectContaining({ workspace_id: hers }),
  ])
})

it('opens the files of a deleted workspace to nobody, and removes them', async () => {
  const id = await backend.workspace(ann)
  const bucket = backend.service.storage.from('inkseal-documents')
  const path = `${id}/signed/contract.pdf`
  expect((await bucket.upload(path, 'Secret')).error).toBeNull()
  await ann.client.from('workspaces').delete().eq('id', id).throwOnError()
  // Ann is refused too, though the workspace was hers: the path of the file begins with the id,
  // and the file is still there.
  for (const { id: created_by, client } of [eve, ann]) {
    const again = { id, name: 'Again', created_by }
    expect(await client.from('workspaces').insert(again)).toMatchObject(refused)
  }
  expect((await bucket.download(path)).error).toBeNull()
  await backend.service.functions.invoke('run-due-work')
  expect((await bucket.download(path)).error).not.toBeNull()
})

it('enters nobody under the id of a former colleague', async () => {
  const person = { id: crypto.randomUUID(), workspace_id, first_name: 'Bo', last_name: 'Li' }
  const people = ann.client.from('crewden_employees')
  await people.insert({ ...person, email: 'bo@example.com' }).throwOnError()
  await people.delete().eq('id', person.id).throwOnError()
  const again = { ...person, email: ann.email }
  expect(await people.insert(again)).toMatchObject(refused)
  // The same row under a fresh id goes in, so it was the id and not the email that was refused.
  expect((await people.insert({ ...again, id: crypto.randomUUID() })).error).toBeNull()
})

it('leaves a public address and a shared link with those who had them', async () => {
  const company_id = await backend.company(ann, workspace_id)
  const profile = { company_id, slug: 'northwind' }
  const profiles = (who: TestUser) => who.client.from('sharewick_public_profiles')
  await profiles(ann).insert(profile).throwOnError()
  // After this change nobody uses northwind, yet it must stay out of Eve's reach.
  await profiles(ann).update({ slug: 'north' }).eq('company_id', company_id).throwOnError()
  const other = { company_id: await backend.company(eve, hers), slug: 'northwind' }
  expect(await profiles(eve).insert(other)).toMatchObject(refused)
  await profiles(ann).delete().eq('company_id', company_id).throwOnError()
  expect(await profiles(eve).insert({ ...other, slug: 'north' })).toMatchObject(refused)
  expect((await profiles(ann).insert(profile)).error).toBeNull()
  await ann.client.from('sharewick_companies').delete().eq('id', company_id).throwOnError()
  expect(await profiles(eve).insert(other)).toMatchObject(refused)
  // A new company of Ann's in the same workspace gets the address back, so the claim outlives the
  // company that made it.
  const anew = { ...profile, company_id: await backend.company(ann, workspace_id) }
  expect((await profiles(ann).insert(anew)).error).toBeNull()

  const page = { workspace_id: hers, title: 'Fake' }
  const { data } = await eve.client.from('pages').insert(page).select('id').single().throwOnError()
  const link = { page_id: data.id, token: 'known-to-many' }
  const made = await eve.client.from('page_links').insert(link).select('token').single()
  // The token that Eve chose must not be kept; the stored one is 64 hexadecimal digits.
  expect(made.data?.token).toMatch(/^[0-9a-f]{64}$/)
})

it('remembers the latest alone where rows come and go without end', async () => {
  const count = await backend.context.engine.asOwner(async (db) => {
    // Fills the memory with 100,000 older entries, one for each minute back, about 69 days in all.
    await db.exec(`insert into app.former_ids select gen_random_uuid(), 'workstep_labels', '${workspace_id}', now() - n * interval '1 minute'
      from generate_series(1, 100000) n`)
    const label = `'${workspace_id}', 'Label ' || n, '#64748b' from generate_series(1, 10000) n`
    await db.exec(`insert into workstep_labels (workspace_id, name, color) select ${label}`)
    await db.exec('delete from workstep_labels')
    const noted = `select count(*)::int as n from app.former_ids where records = 'workstep_labels'::regclass`
    return (await db.query<{ n: number }>(noted)).rows[0]!.n
  })
  // If all 10,000 deletions were simply added, there would be 110,000 entries, so 9,999 must have
  // been dropped.
  expect(count).toBe(100_001)
})
