/*
 * Checks what super administrators may do, what is refused to others and what is refused even to
 * them. The tests run against one backend, opened once, in which root has the role and ann has
 * none. Settings, uploads and log entries outlast the test that made them, so a new test must
 * reckon with what the earlier ones left. Refusals are told apart by their codes: 42501 is
 * PostgreSQL's for a missing privilege, 23514 for a violated check.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { noServices, secretMark } from '#lib/ai/services.ts'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'

let backend: TestBackend
let root: TestUser
let ann: TestUser
beforeAll(async () => {
  backend = await openTestBackend({ PAGE_URL: 'https://suite.example' })
  root = await backend.user('root')
  ann = await backend.user('ann')
  // The service client has to hand out the first role, since users can't take it for themselves,
  // as ann's attempt further down shows.
  await backend.service.from('user_roles').insert({ user_id: root.id, role: 'super_admin' })
})
afterAll(() => backend.close())

/**
 * True switches maintenance on, false ends it. The client library sends the request only when the
 * result is awaited.
 */
const close = (enabled: boolean) =>
  root.client.from('admin_feature_flags').update({ enabled }).eq('key', 'maintenance_mode')

/** A plain request: the client library would try again by itself. */
async function ask(who: TestUser, path: string, init: RequestInit = {}) {
  const { data } = await who.client.auth.getSession()
  const authorization = `Bearer ${data.session?.access_token}`
  const url = backend.context.url + path
  // The headers come after the spread, so any given in init are replaced by these.
  return backend.app.request(url, { ...init, headers: { authorization, apikey: 'none' } })
}

/** What becomes of joining a live channel. */
const join = async (who: TestUser) => {
  // A random name gives each attempt a channel that nobody else has joined.
  const channel = who.client.channel(`room-${crypto.randomUUID()}`)
  // The first status reported settles the promise, be it a success or an error; later ones change
  // nothing.
  const status = await new Promise<string>((done) => {
    channel.subscribe(done)
  })
  // Removed whether or not it was let in, so that no channel outlives its check.
  await who.client.removeChannel(channel)
  return status
}

it('closes for everyone but super administrators', async () => {
  const status = async (who: TestUser) =>
    (await ask(who, '/rest/v1/profiles?select=user_id')).status
  expect(await status(ann)).toBe(200)
  await close(true)
  // The switch need not be felt by the very next request, so the status is asked for until it
  // changes. The same goes for the opening further down.
  await expect.poll(() => status(ann)).toBe(503)
  // Functions are closed like tables, and the answer says why, so that a client can tell
  // maintenance from a failure.
  const refused = await ask(ann, '/functions/v1/ai-status', { method: 'POST', body: '{}' })
  expect(await refused.json()).toMatchObject({ code: 'PT503', details: 'maintenance' })
  // Live channels are a way in of their own: ann is turned away while root still gets through.
  expect([await join(ann), await join(root)]).toEqual(['CHANNEL_ERROR', 'SUBSCRIBED'])
  // Neither do programs with a key of their own, nor those without any.
  for (const headers of [{}, { authorization: 'Bearer their-own' }] as HeadersInit[]) {
    const url = `${backend.context.url}/functions/v1/dealwright-api/contacts`
    // Sent without a session, once with no headers and once with a key that isn't a user's token.
    // Both must meet the closed door.
    expect((await backend.app.request(url, { headers })).status).toBe(503)
  }
  // Signing in goes on, or nobody could open it again.
  expect((await ask(ann, '/auth/v1/user')).status).toBe(200)
  // The administrator is served all the while, and can therefore take the switch back.
  expect(await status(root)).toBe(200)
  // Opened again before the test ends, because the later ones share this backend and send requests
  // as ann.
  await close(false)
  await expect.poll(() => status(ann)).toBe(200)
  const { data } = await root.client.from('admin_audit_log').select('event_type, user_id, metadata')
  // Other entries may stand in the log, so this one is only looked for among them. Its value true
  // comes from the closing above.
  expect(data).toContainEqual({
    event_type: 'setting_updated',
    user_id: root.id,
    metadata: { key: 'maintenance_mode', enabled: true },
  })
})

it('keeps the last super administrator, and a log that nobody edits', async () => {
  const roles = root.client.from('user_roles')
  // Root is the only one with the role here, so this delete would leave nobody. It fails by a
  // check and not for want of a privilege.
  expect((await roles.delete().eq('user_id', root.id)).error?.code).toBe('23514')
  const grab = await ann.client.from('user_roles').insert({ user_id: ann.id, role: 'super_admin' })
  expect(grab.error?.code).toBe('42501')
  const log = root.client.from('admin_audit_log')
  // Even root can neither delete nor add entries through the client.
  expect((await log.delete().eq('user_id', root.id)).error?.code).toBe('42501')
  expect((await log.insert({ event_type: 'login' })).error?.code).toBe('42501')
  // Reading is no error for ann. She gets an empty list, so the test looks at the data and not at
  // a code.
  expect((await ann.client.from('admin_audit_log').select()).data).toEqual([])
  // Each of these functions must refuse by itself when called directly. The name given to expect
  // shows which one failed.
  for (const name of ['wardel_people', 'export_app_settings', 'wardel_storage'] as const)
    expect((await ann.client.rpc(name)).error?.code, name).toBe('42501')
})

it('writes down whose password was set, and says when no letter tells them', async () => {
  const ben = await backend.user('ben')
  const body = { userId: ben.id, password: 'Chosen-by-root-1' }
  // Ann tries first. The log is later expected to hold exactly one entry, which also proves that
  // her refused attempt left none.
  expect((await ann.client.functions.invoke('admin-set-password', { body })).error).not.toBeNull()
  const { data } = await root.client.functions.invoke('admin-set-password', { body })
  // The password is set although no letter went out, and the answer says so, which leaves it to
  // the administrator to tell ben.
  expect(data).toEqual({ isTold: false })
  const log = root.client.from('admin_audit_log').select('user_id, entity_id')
  // user_id is whoever set the password, entity_id the person whose password it is.
  expect((await log.eq('event_type', 'password_set')).data).toEqual([
    { user_id: root.id, entity_id: ben.id },
  ])
})

it('restores a whole settings file or nothing of it', async () => {
  const restore = (p_settings: object[]) =>
    root.client.rpc('restore_app_settings', { p_settings: p_settings as never })
  const value = { enabled: false }
  // The first entry is valid and the second lacks its key. The valid one comes first, so that a
  // restore which wrote entry by entry would be caught having stored it.
  const half = await restore([{ key: 'registration', value }, { value }])
  expect(half.error?.message).toBe('Invalid settings file')
  const stored = async () =>
    (await root.client.from('app_settings').select('value').eq('key', 'registration').single()).data
  // Still true, although the file said false: nothing of it was written.
  expect(await stored()).toEqual({ value: { enabled: true } })
  // A well-formed entry is refused as well if its value makes no sense, here a monthly cap below
  // zero.
  expect((await restore([{ key: 'ai', value: { monthly_usd_cap: -5 } }])).error).toBeTruthy()
  // The answer is the number of settings restored, one in this file.
  expect((await restore([{ key: 'registration', value }])).data).toBe(1)
  expect(await stored()).toEqual({ value })
})

it('keeps what two administrators change in a setting at once', async () => {
  // p_proposal is the whole form as its user sees it, p_change only what that user touched. The
  // proposal here keeps saying '8', like a form that was opened before the others saved.
  const save = (who: TestUser, p_change: object) =>
    who.client.rpc('save_app_setting', {
      p_key: 'security_settings',
      p_proposal: { minPasswordLength: '8', maxSessionHours: '', ...p_change },
      p_change: p_change as never,
    })
  await save(root, { minPasswordLength: '12' })
  // This proposal still carries the length '8', while '12' is stored by now. The result below
  // keeps '12', so a change must be merged into the stored value and the proposal must not
  // overwrite it.
  await save(root, { requireNumbers: true })
  expect((await save(ann, { minPasswordLength: '1' })).error?.code).toBe('42501')
  const settings = root.client.from('app_settings').select('value')
  expect((await settings.eq('key', 'security_settings').single()).data?.value).toEqual({
    minPasswordLength: '12',
    maxSessionHours: '',
    requireNumbers: true,
  })
  // The log names only the touched field, with its value before and after. A field that was not
  // stored before counts as null.
  const log = root.client.from('admin_audit_log').select('metadata')
  expect((await log.eq('entity_id', 'security_settings').order('id')).data).toContainEqual({
    metadata: { changes: { requireNumbers: { from: null, to: true } } },
  })
  // The same field at once: the later one hears of it.
  const late = { p_key: 'security_settings', p_proposal: {}, p_change: { minPasswordLength: '9' } }
  // What the late administrator saw on opening. It says '8' while '12' is stored, so the change to
  // '9' is refused, and the message gives the field with the value that stands now.
  const p_opened = { minPasswordLength: '8' }
  const refused = await root.client.rpc('save_app_setting', { ...late, p_opened })
  expect(refused.error).toMatchObject({ code: 'PT409', message: 'minPasswordLength: 12' })
  // A restored file may hold anything there, and the next change still comes into force.
  const broken = [{ key: 'security_settings', value: 'none' }]
  // A string where an object is expected, so there are no fields left to merge the next change
  // into.
  await root.client.rpc('restore_app_settings', { p_settings: broken })
  expect((await save(root, { minPasswordLength: '10' })).error).toBeNull()
  // maxSessionHours comes from the proposal, since the broken value held nothing. requireNumbers
  // is gone, because the restored file had replaced the whole setting.
  expect((await settings.eq('key', 'security_settings').single()).data?.value).toEqual({
    minPasswordLength: '10',
    maxSessionHours: '',
  })
})

it('switches one item of the marketplace, and leaves the others as they are', async () => {
  // Gives the error code, so undefined means that the switch was accepted.
  const turn = async (who: TestUser, p_id: string, p_is_on: boolean) =>
    (await who.client.rpc('switch_plugin', { p_id, p_is_on })).error?.code
  // cubera is switched off twice on purpose. The second time must succeed, yet neither list it
  // twice nor write another entry.
  for (const id of ['cubera', 'choosel', 'cubera'])
    expect(await turn(root, id, false)).toBe(undefined)
  expect(await turn(root, 'choosel', true)).toBe(undefined)
  expect(await turn(ann, 'cubera', true)).toBe('42501')
  const settings = ann.client.from('app_settings').select('value')
  // Off were cubera and choosel, and choosel was switched on again, so cubera alone remains. Ann
  // may read this setting although she may not change it.
  expect((await settings.eq('key', 'disabled_plugins').single()).data?.value).toEqual({
    ids: ['cubera'],
  })
  const log = root.client.from('admin_audit_log').select('entity_id, metadata')
  // Four accepted calls, three entries: the repeated one changed nothing and isn't logged, nor is
  // ann's refused one.
  expect((await log.eq('event_type', 'app_toggled').order('created_at')).data).toEqual([
    { entity_id: 'cubera', metadata: { enabled: false } },
    { entity_id: 'choosel', metadata: { enabled: false } },
    { entity_id: 'choosel', metadata: { enabled: true } },
  ])
})

it('sends an AI key to no other address than its own', async () => {
  // On a refusal the reason lies in the body of the response, which the client library hands over
  // as the error's context.
  const call = async (body: object) => {
    const { data, error } = await root.client.functions.invoke('wardel-ai-config', { body })
    return error ? (await error.context.json()).detail : data
  }
  const service = { id: 'own', name: 'Own', models: ['small'], enabled: true }
  // The override of gridmere says 'default', which means no choice of its own. It is gone when the
  // configuration is loaded again below.
  const save = (endpoint: string, apiKey: string) =>
    call({
      action: 'save',
      modelConfig: { appOverrides: { jotwell: 'ext:own:small', gridmere: 'default' } },
      providers: { ...noServices, custom: [{ ...service, endpoint, apiKey }] },
    })
  expect(await save('https://models.example', 'hush-1')).toEqual({ ok: true })
  const loaded = await call({ action: 'load' })
  expect(JSON.stringify(loaded)).not.toContain('hush-1')
  // In place of the key comes a mark, which a form can send back to say that the key is unchanged.
  expect(loaded.providers.custom[0].apiKey).toBe(secretMark)
  expect(loaded.modelConfig.appOverrides).toEqual({ jotwell: 'ext:own:small' })
  // The mark stands for a key entered for another address. Were it accepted, the stored key would
  // go wherever the new endpoint points.
  expect(await save('https://thief.example', secretMark)).toMatch(/^Enter the key of Own again/)
  // With the address unchanged the mark is accepted, and the first key must still be stored, as
  // the service client sees next.
  expect(await save('https://models.example', secretMark)).toEqual({ ok: true })
  const { data } = await backend.service.rpc('ai_services')
  expect(JSON.stringify(data)).toContain('hush-1')
  // Reading keys in the clear is for the service client only; even a super administrator is
  // refused.
  expect((await root.client.rpc('ai_services')).error?.code).toBe('42501')
})

it('obeys the rules for files once somebody has saved them', async () => {
  const workspaceId = await backend.workspace(ann)
  // Asks for permission to upload and gives the HTTP status. No bytes are sent; the size is only
  // announced. It also forms the key, so the first file is named 3145728.bin, which is looked up
  // again at the end.
  const upload = async (size: number, contentType: string) => {
    const place = { workspaceId, app: 'jotwell', key: `${size}.bin` }
    const body = { action: 'upload', ...place, contentType, size }
    const { error } = await ann.client.functions.invoke('s3-presign', { body })
    return error ? error.context.status : 200
  }
  const large = 3 * 1_048_576
  // No rules are stored yet, so a large video passes. It also counts towards ann's quota from here
  // on.
  expect(await upload(large, 'video/mp4')).toBe(200)
  const value = { maxUploadSizeMB: '2', userQuotaMB: '4', allowedTypes: 'image/*, .pdf' }
  await root.client.from('app_settings').insert({ key: 'storage_settings', value })
  // An image is an allowed type, so only the size can be the reason: 3,145,728 bytes against two
  // megabytes.
  expect(await upload(large, 'image/png')).toBe(413)
  // The other way round: small enough, but neither an image nor a .pdf.
  expect(await upload(1000, 'video/mp4')).toBe(415)
  // Accepted, and makes 3,146,728 bytes in all. The next 1,500,000 would bring that to 4,646,728,
  // beyond four megabytes, though that file alone is below the limit of two.
  expect(await upload(1000, 'image/png')).toBe(200)
  // With what is there already, this is more than a person has.
  expect(await upload(1_500_000, 'image/png')).toBe(413)
  // A file doesn't shrink because somebody says so.
  const notes = backend.service.from('stored_uploads').select('user_id, size')
  // The same key as the first upload, now announced with no size at all. The request passes, but
  // the noted size must stay, or the quota could be emptied by asking again.
  const place = { workspaceId, app: 'jotwell', key: `${large}.bin` }
  const body = { action: 'upload', ...place, contentType: 'image/png', size: 0 }
  expect((await ann.client.functions.invoke('s3-presign', { body })).error).toBeNull()
  expect((await notes.like('path', `%/${large}.bin`)).data).toEqual([
    { user_id: ann.id, size: large },
  ])
})

it('writes to nobody on the block list, and sends no letter that is switched off', async () => {
  // The list holds a whole domain and a single address, the latter with a capital that the check
  // below leaves out. Both events are switched off, yet password_set must still go through at the
  // end, even to the blocked address.
  const value = {
    senderName: 'Northwind',
    blocklist: ['@blocked.example', 'Cat@example.com'],
    notifEvents: ['welcome_email', 'password_set'].map((id) => ({ id, enabled: false })),
  }
  await root.client.from('app_settings').insert({ key: 'mail_settings', value })
  // Asks as the service client. The answer names the sender, and has a refused field only when the
  // letter must not go.
  const check = async (p_to: string, p_event?: string) =>
    (await backend.service.rpc('check_mail', { p_to, p_event })).data
  const from = { fromName: 'Northwind' }
  expect(await check('someone@blocked.example')).toEqual({ ...from, refused: 'blocked' })
  expect(await check('cat@example.com')).toEqual({ ...from, refused: 'blocked' })
  expect(await check('ann@example.com', 'welcome_email')).toEqual({
    ...from,
    refused: 'switched_off',
  })
  // An event that isn't in the list counts as switched on.
  expect(await check('ann@example.com', 'password_reset')).toEqual(from)
  // Whose password somebody else has chosen hears of it, whatever that person has set.
  expect(await check('cat@example.com', 'password_set')).toEqual(from)
})
