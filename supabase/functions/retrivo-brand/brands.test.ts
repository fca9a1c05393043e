import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'

/** In the place of the brand service, as its documentation describes it. */
let asked = 0
const service = createServer((request, response) => {
  asked += 1
  response.setHeader('content-type', 'application/json')
  if (
    request.headers.authorization !== 'Bearer key' ||
    !request.url?.startsWith('/v2/brands/acme.com')
  ) {
    response.statusCode = 404
    response.end('{"message":"Not Found"}')
    return
  }
  const format = (name: string) => ({
    src: `https://cdn.example/${name}`,
    format: name.split('.')[1],
  })
  response.end(
    JSON.stringify({
      name: `Acme ${asked}`,
      domain: 'acme.com',
      colors: [{ hex: '#e11d48', type: 'accent', brightness: 90 }],
      logos: [
        { type: 'logo', formats: [format('logo.png'), format('logo.svg')] },
        { type: 'icon', formats: [format('icon.png')] },
      ],
    }),
  )
})

let backend: TestBackend
let unset: TestBackend
let people: Record<'owner' | 'viewer' | 'stranger', TestUser>
let workspaceId: string
beforeAll(async () => {
  await new Promise<void>((done) => service.listen(0, '127.0.0.1', done))
  const url = `http://127.0.0.1:${(service.address() as AddressInfo).port}`
  backend = await openTestBackend({
    BRANDFETCH_API_KEY: 'key',
    BRANDFETCH_SERVER: url,
    LOGO_DEV_KEY: 'key',
    LOGO_DEV_SERVER: url,
  })
  unset = await openTestBackend()
  ;({ people, workspaceId } = await backend.people())
})
afterAll(async () => {
  await backend.close()
  await unset.close()
  service.close()
})

async function call(who: TestUser, name: string, body: object) {
  const { data, error } = await who.client.functions.invoke(name, { body })
  return error ? { status: error.context.status, ...(await error.context.json()) } : data
}
const fetchBrand = (who: TestUser, domain: string, force_refresh = false) =>
  call(who, 'retrivo-brand', { domain, workspace_id: workspaceId, force_refresh })

it('fetches a brand once, and again when asked to', async () => {
  expect(await fetchBrand(people.owner, 'Acme.com')).toMatchObject({
    cached: false,
    brand: {
      name: 'Acme 1',
      domain: 'acme.com',
      logo_url: 'https://cdn.example/logo.svg',
      icon_url: 'https://cdn.example/icon.png',
      icons: [{ formats: [{ format: 'png' }] }],
    },
  })
  const again = await fetchBrand(people.owner, 'acme.com')
  expect(again).toMatchObject({ cached: true, brand: { name: 'Acme 1' } })
  const fresh = await fetchBrand(people.owner, 'acme.com', true)
  expect(fresh).toMatchObject({ cached: false, brand: { name: 'Acme 2' } })

  const several = { domains: ['acme.com', 'nobody.com'], workspace_id: workspaceId }
  expect((await call(people.owner, 'retrivo-batch-brands', several)).results).toMatchObject([
    { status: 'cached' },
    { status: 'error' },
  ])
  expect(await fetchBrand(people.viewer, 'acme.com')).toMatchObject({ status: 403 })
  expect(await fetchBrand(people.stranger, 'acme.com')).toMatchObject({ status: 403 })
})

it('asks no more for somebody who had enough today, or belongs to no workspace', async () => {
  // Tomorrow, too: the test may run at midnight.
  await backend.context.engine.asOwner((db) =>
    db.query(
      `insert into app.paid_calls
       select $1, 'brands', current_date + n, 100 from generate_series(0, 1) n
       on conflict (user_id, service, day) do update set count = 100`,
      [people.owner.id],
    ),
  )
  const before = asked
  expect(await fetchBrand(people.owner, 'acme.com', true)).toMatchObject({
    status: 429,
    error: 'throttled',
    detail: 'You have asked for 100 companies today, which is the most. Go on tomorrow.',
  })
  expect(await fetchBrand(people.owner, 'acme.com')).toMatchObject({ cached: true })
  expect(asked).toBe(before)

  const alone = await backend.user('dan')
  expect(await call(alone, 'logo-dev-proxy', { domain: 'acme.com' })).toMatchObject({ status: 403 })
})

it('reaches nothing of the machine’s own network', async () => {
  for (const domain of ['localhost', '127.0.0.1', 'printer.local', '[::1]', 'acme.com/../x']) {
    expect(await fetchBrand(people.owner, domain), domain).toMatchObject({ status: 400 })
  }
  const port = (service.address() as AddressInfo).port
  for (const url of [
    `http://127.0.0.1:${port}/logo.png`,
    'https://169.254.169.254/x.png',
    'file:///etc/passwd',
  ]) {
    const answer = await call(people.owner, 'emblaro-fetch-logo', {
      url,
      workspace_id: workspaceId,
    })
    expect(answer, url).toMatchObject({ status: 400 })
  }
})

it('says that it isn’t set up, and proposes what needs no key', async () => {
  const ann = await unset.user('ann')
  const own = await unset.workspace(ann)
  const body = { domain: 'acme.com', workspace_id: own }
  expect(await call(ann, 'retrivo-brand', body)).toMatchObject({ error: 'not_set_up' })
  expect(await call(ann, 'logo-dev-proxy', { domain: 'acme.com' })).toMatchObject({
    error: 'not_set_up',
  })
  const { logos } = await call(ann, 'emblaro-find-logos', { from: 'site', domain: 'acme.com' })
  expect(logos.map(({ label }: { label: string }) => label)).toEqual([
    'Google 128px',
    'Google V2 256px',
    'LogoKit',
    'DuckDuckGo',
    'Google 64px',
  ])
})
