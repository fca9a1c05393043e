import { globSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import { type Browser, chromium, type Page } from 'playwright'
import { afterAll, afterEach, beforeAll, expect, inject } from 'vitest'
import { findChromium } from '../../shell/platform/chromium/findChromium.ts'
import type { Database } from '../../src/lib/database.generated.ts'

/** Each traveller comes from a machine of their own: so many sign-ups from one would be slowed down. */
const ownAddress = () => `127.${[1, 2, 3].map(() => Math.floor(Math.random() * 255)).join('.')}`

export const password = 'Correct-horse-9'

/** A domain that nobody has written to yet, so that a journey which begins anew finds its own letters alone. */
export const ownDomain = () => `${crypto.randomUUID().slice(0, 8)}.example`

/** A person at the built system, in a browser window of their own. */
export interface Traveller {
  page: Page
  name: string
  email: string
}

/**
 * Gives a file of journeys its browser. Whatever the page complains of fails the journey. One with settings
 * of its own names where its system answers; `target` is the product that everybody has, such as "orvane".
 */
export function openBrowser({ url }: { url: string } = inject('site'), target?: string) {
  let browser: Browser
  let complaints: string[] = []

  beforeAll(async () => {
    // Playwright's own browser where none is installed.
    browser = await chromium.launch({ executablePath: findChromium() })
  })
  afterAll(() => browser?.close())
  afterEach(() => {
    const found = complaints
    complaints = []
    expect(found).toEqual([])
  })

  /** Someone new, who has not signed in yet. */
  async function arrive(
    name: string,
    path = '/',
    size = { width: 1360, height: 880 },
    locale = 'en-US',
  ): Promise<Traveller> {
    const context = await browser.newContext({
      viewport: size,
      locale,
      reducedMotion: 'reduce',
      extraHTTPHeaders: { 'x-forwarded-for': ownAddress() },
    })
    const page = await context.newPage()
    page.setDefaultTimeout(30_000)
    page.on('pageerror', (error) => complaints.push(error.message))
    if (target) await openAs({ page }, target)
    await page.goto(url + path)
    const email = `${name.toLowerCase().replaceAll(' ', '.')}-${Date.now()}@example.com`
    return { page, name, email }
  }

  /** Someone with a new account, as far as the first screen behind the sign-in. */
  async function signUp(
    name: string,
    path = '/',
    address?: string,
    locale?: string,
  ): Promise<Traveller> {
    const traveller = await arrive(name, path, undefined, locale)
    if (address) traveller.email = address
    const { page, email } = traveller
    const form = page.getByLabel('Name')
    const switchToIt = page.getByRole('button', { name: 'Create an account' })
    // Whoever was invited stands before it already.
    await form.or(switchToIt).waitFor()
    if (await switchToIt.isVisible()) await switchToIt.click()
    await form.fill(name)
    await page.getByLabel('E-mail').fill(email)
    await page.getByRole('textbox', { name: 'Password' }).fill(password)
    await page.getByRole('button', { name: 'Create account' }).click()
    await page.getByRole('button', { name: 'Create account' }).waitFor({ state: 'detached' })
    return traveller
  }

  /** Opens one of the sample companies as someone who is only exploring. */
  async function openSample({ page }: Traveller, title: string): Promise<void> {
    await page.getByRole('button', { name: /Just exploring/ }).click()
    await page
      .getByRole('listitem')
      .filter({ hasText: title })
      .getByRole('button', { name: 'Open' })
      .click()
    await page.getByRole('heading', { name: 'Cap table' }).waitFor()
    const welcome = page.getByRole('button', { name: 'Get started' })
    if (await welcome.isVisible()) await welcome.click()
  }

  return { url, arrive, signUp, openSample }
}

/** From here on the page is that of another product, such as "fiscora". */
export const openAs = ({ page }: Pick<Traveller, 'page'>, target: string) =>
  page.addInitScript((chosen) => {
    let settings = {}
    Object.defineProperty(window, '__SHAREWICK__', {
      get: () => settings,
      set: (served) => {
        settings = { ...served, target: chosen }
      },
    })
  }, target)

/** The real client library, with the session that someone has in their window. */
export async function clientOf(
  { page }: Pick<Traveller, 'page'>,
  { url, anonKey }: { url: string; anonKey: string } = inject('site'),
): Promise<SupabaseClient<Database>> {
  // Right after a sign-up the session may still be on its way.
  const stored = await page.waitForFunction(() => {
    const key = Object.keys(localStorage).find((name) => /^sb-.*-auth-token$/.test(name))
    return key && localStorage.getItem(key)
  })
  const { access_token } = JSON.parse((await stored.jsonValue())!) as { access_token: string }
  return createClient<Database>(url, anonKey, { accessToken: async () => access_token })
}

/** Has a second person join the workspace of the first, as an editor. Both use the real client library, too. */
export async function bringTogether(
  owner: Traveller,
  guest: Traveller,
  site: { url: string; anonKey: string } = inject('site'),
) {
  const [db, theirs] = [await clientOf(owner, site), await clientOf(guest, site)]
  const workspaces = async () => (await db.from('workspaces').select('id')).data?.[0]?.id
  await expect.poll(workspaces).toBeTruthy()
  const workspace_id = (await workspaces())!
  const invited = { workspace_id, email: guest.email, role: 'editor' } as const
  await db.from('workspace_invitations').insert(invited)
  const { data: invitation } = await db.from('workspace_invitations').select('token').single()
  await theirs.rpc('accept_workspace_invitation', { p_token: invitation!.token })
  // Their page opens their own workspace once it has made it, and would leave one that was chosen before.
  await guest.page.waitForFunction(() => localStorage.getItem('orvane-current-workspace-id'))
  return { workspace_id, db, theirs }
}

/** Says what the company is called, as whoever writes to strangers for the first time is asked to. */
export async function giveName(page: Page) {
  await page.getByRole('textbox', { name: 'Name of your company' }).fill('Northwind')
  await page.getByRole('button', { name: 'Save and go on' }).click()
}

/** The link in the latest message to an address, waiting until it has arrived. */
export async function linkMailedTo(email: string, wanted = /./): Promise<string> {
  const { folder } = inject('site')
  for (const end = Date.now() + 30_000; Date.now() < end; await pause(100)) {
    for (const file of globSync(join(folder, 'mail/*.eml')).sort().reverse()) {
      // Not one that is only to be answered to them.
      if (!(await readFile(file, 'utf8')).includes(`\nTo: ${email}`)) continue
      const letter = await readFile(file.replace('.eml', '.html'), 'utf8')
      const link = /href="(https?:[^"]+)"/.exec(letter)?.[1]
      // A welcome may arrive after the letter that a test waits for.
      if (link && wanted.test(link)) return link.replaceAll('&amp;', '&')
    }
  }
  throw new Error(`No mail with a link reached ${email}`)
}
