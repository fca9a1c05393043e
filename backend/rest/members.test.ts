/** What people with an account try beyond what their place in a workspace gives them. */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../tests/ground/backend.ts'

let backend: TestBackend
let owner: TestUser
let admin: TestUser
let editor: TestUser
let workspaceId: string
let companyId: string
beforeAll(async () => {
  backend = await openTestBackend()
  owner = await backend.user('owner')
  admin = await backend.user('admin')
  editor = await backend.user('editor')
  workspaceId = await backend.workspace(owner, [
    [admin, 'admin'],
    [editor, 'editor'],
  ])
  companyId = await backend.company(owner, workspaceId)
})
afterAll(() => backend.close())

it.each([
  [
    'an editor carrying a company off to a workspace of their own',
    async () =>
      editor.client
        .from('sharewick_companies')
        .update({ workspace_id: await backend.workspace(editor) })
        .eq('id', companyId),
  ],
  [
    'a company that claims to be newer than the changes that are to be logged',
    () =>
      editor.client
        .from('sharewick_companies')
        .update({ created_at: '2099-01-01' })
        .eq('id', companyId),
  ],
  [
    'someone who never joined, whose name and address would be there to read',
    async () =>
      admin.client
        .from('workspace_members')
        .insert({ workspace_id: workspaceId, user_id: (await backend.user('stranger')).id }),
  ],
  [
    'an entry of the audit log with an earlier date',
    () =>
      editor.client.from('sharewick_audit_log').insert({
        company_id: companyId,
        entity_type: 'shareholder',
        action: 'update',
        created_at: '2020-01-01',
      }),
  ],
  [
    'an admin making themself owner',
    () => admin.client.from('workspace_members').update({ role: 'owner' }).eq('user_id', admin.id),
  ],
])('refuses %s', async (_, attempt) => {
  expect((await attempt()).error?.code).toBe('42501')
})

it('enters in the ledger who did it and when, whatever the entry claims', async () => {
  const claim = { performed_by: owner.id, created_at: '2020-01-01T00:00:00+00:00' }
  const ledger = () => editor.client.from('sharewick_transactions')
  const { data: entry } = await ledger()
    .insert({ company_id: companyId, transaction_type: 'issuance', ...claim })
    .select()
    .single()
  expect(entry?.performed_by).toBe(editor.id)
  expect(Date.now() - Date.parse(entry!.created_at)).toBeLessThan(60_000)
  // It stands: another entry takes it back.
  expect((await ledger().update(claim).eq('id', entry!.id)).error?.code).toBe('42501')
  expect((await ledger().delete().eq('id', entry!.id)).error?.code).toBe('42501')

  const consents = () => owner.client.from('sharewick_board_consents')
  const { data: consent } = await consents()
    .insert({ company_id: companyId, title: 'Pool', status: 'approved', approved_at: '2020-01-01' })
    .select()
    .single()
  expect(Date.now() - Date.parse(consent!.approved_at!)).toBeLessThan(60_000)
})

it('removes a member with every way back in, which only admins may', async () => {
  const leaver = await backend.user('leaver')
  const id = await backend.workspace(owner, [
    [leaver, 'editor'],
    [editor, 'editor'],
    [admin, 'admin'],
  ])
  const remove = (by: TestUser, who: TestUser) =>
    by.client.rpc('remove_from_workspace', { p_workspace_id: id, p_user_id: who.id })
  expect((await remove(editor, leaver)).error?.code).toBe('42501')
  expect((await remove(admin, owner)).error?.code).toBe('42501')
  expect((await remove(admin, leaver)).error).toBeNull()
  expect((await leaver.client.from('workspaces').select().eq('id', id)).data).toEqual([])
  expect((await remove(admin, leaver)).status).toBe(404)

  // An admin who saw it coming has invited another address of theirs.
  const invited = { p_workspace_id: id, p_email: 'admin.again@example.com', p_role: 'admin' }
  const { data } = await admin.client.rpc('invite_to_workspace', invited)
  const { token } = data as { token: string }
  // Not by the function, but by the row itself.
  const place = owner.client.from('workspace_members').delete()
  await place.match({ workspace_id: id, user_id: admin.id }).throwOnError()
  const again = await backend.user('admin.again')
  const accepted = await again.client.rpc('accept_workspace_invitation', { p_token: token })
  expect(accepted.data).toMatchObject({ success: false })
})

it('ends the invitations of an admin to a role that they lose', async () => {
  const id = await backend.workspace(owner, [[admin, 'admin']])
  for (const p_role of ['admin', 'viewer']) {
    const invited = { p_workspace_id: id, p_email: `new.${p_role}@example.com`, p_role }
    expect((await admin.client.rpc('invite_to_workspace', invited)).error).toBeNull()
  }
  const member = { workspace_id: id, user_id: admin.id }
  const lowered = owner.client.from('workspace_members').update({ role: 'editor' }).match(member)
  expect((await lowered).error).toBeNull()
  const open = owner.client.from('workspace_invitations').select('role').eq('workspace_id', id)
  expect((await open).data).toEqual([{ role: 'viewer' }])
})

it('tells a member whom a company holds back nothing of those who invest in it', async () => {
  const held = await backend.user('held')
  const investor = await backend.user('investor')
  const shared = await backend.workspace(owner, [
    [held, 'editor'],
    [investor, 'guest'],
  ])
  const company = await backend.company(owner, shared)
  const seen = async () => {
    const lists = await Promise.all([
      held.client.from('workspace_members').select('user_id'),
      held.client.from('profiles').select('user_id'),
    ])
    return lists.map(({ data }) => data?.some(({ user_id }) => user_id === investor.id))
  }
  expect(await seen()).toEqual([true, true])
  await owner.client.rpc('sharewick_merge_settings', {
    p_company_id: company,
    p_patch: { access: { people: [{ email: held.email, role: 'employee' }] } },
  })
  expect(await seen()).toEqual([false, false])
})

it('tells whom every company holds to the lowest level only who runs the workspace', async () => {
  const held = await backend.user('lowest')
  const colleague = await backend.user('colleague')
  const shared = await backend.workspace(owner, [
    [held, 'editor'],
    [colleague, 'editor'],
  ])
  const company = await backend.company(owner, shared, 'Secret Ltd')
  const known = async () => {
    const profiles = await held.client.from('profiles').select('email')
    const companies = await held.client.from('sharewick_companies').select('name')
    return [...(profiles.data ?? []).map(({ email }) => email), companies.data?.length].sort()
  }
  const everyone = [held.email, colleague.email, owner.email]
  expect(await known()).toEqual([...everyone, 1].sort())
  const access = { people: [{ email: held.email, role: 'employee' }] }
  await owner.client.rpc('sharewick_merge_settings', {
    p_company_id: company,
    p_patch: { access },
  })
  expect(await known()).toEqual([held.email, owner.email, 0].sort())
  // Their own options are theirs to see, and so is whose they are.
  await owner.client
    .from('sharewick_shareholders')
    .insert({ company_id: company, name: 'Lowest', email: 'Lowest@example.com' })
  expect(await known()).toEqual([held.email, owner.email, 1].sort())
})

it('leaves executed documents to admins, and tells in the log what became of each', async () => {
  const documents = (who = editor) => who.client.from('sharewick_documents')
  const shared = await backend.workspace(owner, [[editor, 'editor']])
  const company_id = await backend.company(owner, shared)
  const own = await backend.company(editor, await backend.workspace(editor))
  const { data: deed } = await documents()
    .insert({ company_id, title: 'Deed', status: 'executed' })
    .select()
    .single()
  const id = deed!.id
  for (const attempt of [
    documents().update({ status: 'draft' }).eq('id', id),
    documents().update({ file_url: 'https://example.com/other.pdf' }).eq('id', id),
    documents().update({ company_id: own }).eq('id', id),
    documents().delete().eq('id', id),
  ]) {
    expect((await attempt).error).toMatchObject({ code: '42501' })
  }
  expect((await documents().update({ title: 'The deed' }).eq('id', id)).error).toBeNull()
  expect((await documents(owner).delete().eq('id', id)).error).toBeNull()
  const { data: log } = await owner.client
    .from('sharewick_audit_log')
    .select('action, performed_by')
    .eq('entity_id', id)
    .order('created_at')
  expect(log).toEqual([
    { action: 'create', performed_by: editor.id },
    { action: 'update', performed_by: editor.id },
    { action: 'delete', performed_by: owner.id },
  ])
})

it("lets admins alone record the board's signatures, and says who did", async () => {
  const shared = await backend.workspace(owner, [[editor, 'editor']])
  const company_id = await backend.company(owner, shared)
  const own = await backend.company(editor, await backend.workspace(editor))
  const consents = (who = editor) => who.client.from('sharewick_board_consents')
  const signed = (name: string) => ({ name, signed_at: '2027-01-01T00:00:00+00:00' })
  const open = (name: string) => ({ name, signed_at: null })
  const { data: consent } = await consents()
    .insert({ company_id, title: 'Series A', signers: [open('Ada'), open('Bo')] })
    .select()
    .single()
  const write = async (who: TestUser, signers: object[], company = company_id) =>
    (
      await consents(who)
        .update({ signers: signers as never, company_id: company })
        .eq('id', consent!.id)
        .select()
        .maybeSingle()
    ).data?.signers

  expect(await write(editor, [signed('Ada'), open('Bo')])).toBeUndefined()
  expect(await write(editor, [signed('Ada')], own)).toBeUndefined()
  const claim = { ...signed('Ada'), recorded_by: editor.id }
  const stored = (await write(owner, [claim, open('Bo')])) as { signed_at: string }[]
  const [ada] = stored
  expect(ada).toMatchObject({ name: 'Ada', recorded_by: owner.id })
  expect(Date.parse(ada!.signed_at)).toBeLessThanOrEqual(Date.now())

  // What the page sends back has no more than the name and the time.
  const kept = { name: 'Ada', signed_at: ada!.signed_at }
  expect(await write(editor, [open('Cy'), kept])).toEqual([open('Cy'), ada])
  expect(await write(editor, [kept, kept])).toBeUndefined()
  expect(await write(editor, [open('Ada')])).toBeUndefined()
  expect(await write(editor, [{ ...kept, name: 'Bo' }])).toBeUndefined()
})

it('lets nobody file what is not theirs to open, since the backend opens it for others', async () => {
  const partner = await backend.user('partner')
  const shared = await backend.workspace(owner, [[partner, 'editor']])
  const [open, closed] = [
    await backend.company(owner, shared),
    await backend.company(owner, shared),
  ]
  await owner.client.rpc('sharewick_merge_settings', {
    p_company_id: closed,
    p_patch: { access: { people: [{ email: partner.email, role: 'employee' }] } },
  })
  const file = (company: string) =>
    partner.client.from('sharewick_documents').insert({
      company_id: open,
      title: 'Deed',
      file_url: `http://127.0.0.1/storage/v1/s3/orvane-hub/${shared}/sharewick/${company}/a.pdf`,
    })
  expect((await file(open)).error).toBeNull()
  expect((await file(closed)).error).toMatchObject({ code: '42501' })

  const own = await backend.workspace(partner)
  const agree = async (path: string) => {
    const file_url = `http://127.0.0.1/storage/v1/object/public/inkseal-documents/${path}`
    const agreement = { workspace_id: own, title: 'Deed', file_url }
    return (await partner.client.from('inkseal_documents').insert(agreement)).error?.code
  }
  expect(await agree(`${own}/grants/my%20deed..pdf`)).toBeUndefined()
  for (const way of ['', `${own}/../`, `${own}/%2E./`, `${own}\\..\\`, `${own}/.\t./`]) {
    expect(await agree(`${way}${shared}/a.pdf`), way).toBe('42501')
  }
})

it('lets nobody gather so much in their preferences that others wait for them', async () => {
  const gather = async (key: string) =>
    (
      await editor.client.rpc('merge_user_preferences', {
        p_patch: { [key]: 'x'.repeat(1_500_000) },
      })
    ).error?.code
  expect([await gather('first'), await gather('second')]).toEqual([undefined, '23514'])
})

it('leaves the reversal of a posting to the company whose posting it is', async () => {
  const rival = await backend.user('rival')
  const elsewhere = await backend.workspace(rival)
  const reverse = async ({ client }: TestUser, workspace_id: string, company: string) =>
    (
      await client.from('sharewick_journal_postings').insert({
        workspace_id,
        sharewick_company_id: company,
        kind: 'sbc_reversal',
        period_year: 2026,
        period_month: 1,
        amount: 1,
        currency: 'USD',
        payload: { reverses: companyId },
      })
    ).error
  expect(await reverse(rival, elsewhere, await backend.company(rival, elsewhere))).toBeNull()
  expect(await reverse(owner, workspaceId, companyId)).toBeNull()
  expect(await reverse(owner, workspaceId, companyId)).toMatchObject({ code: '23505' })
})

it('keeps an owner in every workspace', async () => {
  const { error } = await owner.client.from('workspace_members').delete().eq('user_id', owner.id)
  expect(error?.code).toBe('23514')
})

it('shows a workspace no longer to someone who made it and was removed', async () => {
  const id = await backend.workspace(editor, [[owner, 'owner']])
  await owner.client
    .from('workspace_members')
    .delete()
    .match({ workspace_id: id, user_id: editor.id })
  expect((await editor.client.from('workspaces').select().eq('id', id)).data).toEqual([])
})

it('holds people to their level when they change their address', async () => {
  const holders = () => editor.client.from('sharewick_shareholders').select('name')
  await owner.client.from('sharewick_shareholders').insert({ company_id: companyId, name: 'Ada' })
  expect((await holders()).data).toHaveLength(1)
  await owner.client.rpc('sharewick_merge_settings', {
    p_company_id: companyId,
    p_patch: { access: { people: [{ email: editor.email, role: 'employee' }] } },
  })
  expect((await holders()).data).toEqual([])
  // Nor are the workspace's people shown to them.
  const person = { workspace_id: workspaceId, first_name: 'Ada', last_name: 'Lee' }
  await owner.client.from('crewden_employees').insert(person)
  expect((await editor.client.from('crewden_employees').select('id')).data).toEqual([])

  // Not even asked for is it theirs: first a link shows whose address it is.
  await editor.client.auth.updateUser({ email: 'free@elsewhere.com' })
  expect((await editor.client.auth.getUser()).data.user?.email).toBe(editor.email)
  await backend.service.auth.admin.updateUserById(editor.id, { email: 'free@elsewhere.com' })
  expect((await holders()).data).toEqual([])
})

it('counts what a class has issued by its holders alone, and no number past the exact ones', async () => {
  const { data: common } = await owner.client
    .from('sharewick_share_classes')
    .insert({ company_id: companyId, name: 'Common', issued_shares: 777 })
    .select()
    .single()
  expect(common?.issued_shares).toBe(0)
  const holding = (shares: unknown, invested_amount?: unknown) =>
    owner.client.from('sharewick_shareholders').insert({
      company_id: companyId,
      name: 'Bo',
      share_class_id: common!.id,
      shares: shares as number,
      invested_amount: invested_amount as number,
    })
  expect((await holding(Number.MAX_SAFE_INTEGER)).error).toBeNull()
  for (const refused of [holding('9007199254740992'), holding(1), holding(0, 'NaN')]) {
    expect((await refused).error?.code).toBe('23514')
  }
})

it('bounds every number of the equity records, in tables to come as well', async () => {
  const { rows } = await backend.context.engine.asOwner((db) =>
    db.query(`
      select c.relname, a.attname from pg_class c join pg_attribute a on a.attrelid = c.oid
      where c.relname like 'sharewick\\_%' and c.relkind = 'r' and a.atttypid in ('bigint'::regtype, 'numeric'::regtype)
        and not exists (select from pg_constraint k where k.conrelid = c.oid and k.conkey = array[a.attnum]
          and pg_get_constraintdef(k.oid) like '%${Number.MAX_SAFE_INTEGER}%')`),
  )
  expect(rows).toEqual([])
})

it('keeps days that no page can read out of every table, in those to come as well', async () => {
  const { rows } = await backend.context.engine.asOwner((db) =>
    db.query(`
      select c.relname, a.attname from pg_class c join pg_attribute a on a.attrelid = c.oid
      where c.relnamespace = 'public'::regnamespace and c.relkind = 'r' and a.attnum > 0 and not a.attisdropped
        and a.atttypid in ('date'::regtype, 'timestamptz'::regtype)
        and has_column_privilege('authenticated', c.oid, a.attnum, 'insert, update') and not exists (
          select from pg_constraint where conrelid = c.oid and conname = 'days_readable' and a.attnum = any (conkey))`),
  )
  expect(rows, 'Call app.lock_table once the table has all its columns.').toEqual([])
})
