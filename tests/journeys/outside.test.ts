/*
 * Follows links that people without an account open on a phone: an equity portal, a grant offer
 * and an investor update. In each test a signed-up person loads the sample company and creates the
 * link in a dialog, and arrive opens its path in a second, phone-sized window. Both windows stay
 * open, so a change on one side, such as a revoked link or an accepted offer, is checked on the
 * other. Mails are read from files in the site's folder.
 */
import { globSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { expect, inject, it } from 'vitest'
import { linkMailedTo, openBrowser, ownDomain } from '../ground/journey.ts'

const { url, arrive, signUp, openSample } = openBrowser()
const phone = { width: 390, height: 844 }

/** The code in the latest mail to an address. */
function codeMailedTo(email: string): string | undefined {
  // The mails are sorted by file name and the last match wins, so the names must sort in order of
  // sending. The code is taken from the HTML file beside the mail, where six digits have to fill a
  // tag's content alone. Gives undefined as long as no such mail is there.
  const file = globSync(join(inject('site').folder, 'mail/*.eml'))
    .sort()
    .findLast((name) => {
      const mail = readFileSync(name, 'utf8')
      return mail.includes(`To: ${email}`) && mail.includes('Subject: Your access code')
    })
  return file && />(\d{6})</.exec(readFileSync(file.replace('.eml', '.html'), 'utf8'))?.[1]
}

/**
 * Returns the dialog still open, because callers read the link from it and later revoke it or
 * close it.
 */
async function rowMenu(page: Page, name: string, command: string) {
  await page.getByRole('row', { name: new RegExp(name) }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: command }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('button', { name: 'Create link' }).click()
  await dialog.getByRole('button', { name: 'Send by mail' }).click()
  await dialog.getByText('Hand over the link yourself').waitFor()
  return dialog
}

it('opens someone’s equity on a phone by link and code', async () => {
  const admin = await signUp('Pia Portal')
  await openSample(admin, 'Northgate Robotics')
  await admin.page.goto(`${url}/sharewick#view=grants/options`)
  const dialog = await rowMenu(admin.page, 'Zanele Dlamini', 'Equity portal')
  const email = 'zanele.dlamini@example.com'
  const link = new URL(await dialog.getByLabel('Link', { exact: true }).inputValue())
  await linkMailedTo(email, new RegExp(link.pathname))

  const { page } = await arrive('Zanele', link.pathname, phone)
  // Remembers the code of the former mail and waits for a different one, so a second call can't
  // pick up the old code. The address is typed in capitals after a space, while the mail is looked
  // up in lower case: the form has to tidy it.
  const ask = async () => {
    const former = codeMailedTo(email)
    await page.getByLabel('Email address').fill(` ${email.toUpperCase()}`)
    await page.getByRole('button', { name: 'Send access code' }).click()
    await page.getByText('We sent a 6-digit code to z•••@example.com').waitFor()
    await expect
      .poll(() => codeMailedTo(email))
      .toSatisfy((code) => Boolean(code) && code !== former)
    return codeMailedTo(email)!
  }
  const field = page.getByLabel('Six digit access code')
  await field.fill(await ask())
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByText('Worth today').waitFor()
  await page.getByRole('img', { name: /^\d+% vested/ }).waitFor()
  await page.getByRole('link', { name: 'Options' }).click()
  await page.getByText('120,000 options').waitFor()
  // A document wider than the 390 pixels of the phone would mean that something sticks out and the
  // page scrolls sideways.
  expect(await page.evaluate(() => document.body.scrollWidth)).toBe(phone.width)

  // Another device: whoever guesses is locked out, and so is the right code for a while.
  await page.getByRole('button', { name: 'Sign out' }).click()
  const next = await ask()
  for (let tries = 1; tries <= 5; tries += 1) {
    // The guess must be wrong each time, so it changes to 111111 should the mailed code happen to
    // be 000000.
    await field.fill(next === '000000' ? '111111' : '000000')
    await page.getByRole('button', { name: 'Continue' }).click()
    await page
      .getByRole('alert')
      .filter({ hasText: tries < 5 ? 'This code is wrong' : 'Too many attempts' })
      .waitFor()
    // The alert of the former try may still be showing and satisfy the wait above, so the button
    // has to be enabled again before the next guess.
    await page.getByRole('button', { name: 'Continue' }).and(page.locator(':enabled')).waitFor()
  }
  // The right code is refused as well, which shows that the lock is on the attempts and not on the
  // wrong codes.
  await field.fill(next)
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByRole('alert').filter({ hasText: 'Too many attempts' }).waitFor()

  // This is the dialog that rowMenu left open in the admin's window. The phone isn't reloaded
  // afterwards; its next request for a code is what meets the revoked link.
  await dialog.getByRole('button', { name: 'Revoke' }).click()
  await admin.page.getByRole('alertdialog').getByRole('button', { name: 'Revoke' }).click()
  await admin.page.getByText('Link revoked').waitFor()
  await page.getByRole('button', { name: 'Use a different email' }).click()
  await page.getByRole('button', { name: 'Send access code' }).click()
  await page.getByRole('alert').filter({ hasText: 'This link doesn’t work' }).waitFor()
})

it('accepts an offered grant on a phone', async () => {
  const editor = await signUp('Otto Offer')
  await openSample(editor, 'Northgate Robotics')
  await editor.page.goto(`${url}/sharewick#view=grants/options`)
  const dialog = await rowMenu(editor.page, 'Chiara Lombardi', 'Offer by link')
  const link = new URL(await dialog.getByLabel('Link', { exact: true }).inputValue())
  await dialog.getByRole('button', { name: 'Close' }).click()

  const { page } = await arrive('Chiara', link.pathname, phone)
  await page.getByText('Vesting schedule preview').waitFor()
  const accept = async (email: string) => {
    await page.getByLabel('Your email address').fill(email)
    await page.getByRole('button', { name: 'Accept the offer' }).click()
  }
  // A wrong address is turned down without using up the offer, as the right one is accepted
  // straight after.
  await accept('someone.else@example.com')
  await page.getByRole('alert').filter({ hasText: 'not the address' }).waitFor()
  await accept('chiara.lombardi@example.com')
  await page.getByRole('heading', { name: 'You accepted the grant' }).waitFor()

  // The editor's window isn't reloaded, so the acceptance has to reach its table by itself.
  await editor.page.getByRole('row', { name: /Chiara Lombardi.*Accepted/ }).waitFor()
})

it('publishes an investor update that is read on a phone until it is revoked', async () => {
  const founder = await signUp('Una Update')
  await openSample(founder, 'Northgate Robotics')
  const { page: editor } = founder
  await editor.goto(`${url}/sharewick#view=investors/updates`)
  await editor.getByLabel('Highlights').fill('- Our first seven-figure customer')
  await editor.getByRole('button', { name: 'Create share link' }).click()
  const dialog = editor.getByRole('dialog')
  const link = new URL(await dialog.getByLabel('Link', { exact: true }).inputValue())
  const lee = `lee@${ownDomain()}`
  await dialog.getByLabel('Send to').fill(lee)
  await dialog.getByRole('button', { name: 'Send by mail' }).click()
  expect(await linkMailedTo(lee)).toContain(link.pathname)

  const { page } = await arrive('Lee', link.pathname, phone)
  await page.getByText('Our first seven-figure customer').waitFor()
  // Matches a share count with thousands separators and a percentage with one decimal, such as
  // "Founders 8,000,000 80.0%".
  await page.getByRole('row', { name: /Founders [\d,]+ \d+\.\d%/ }).waitFor()
  expect(await page.evaluate(() => document.body.scrollWidth)).toBe(phone.width)
  // The wait is set up before the click, since a download that started sooner would be missed.
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Download PDF' }).click()
  expect((await download).suggestedFilename()).toMatch(/^northgate-robotics.*\.pdf$/)

  await dialog.getByRole('button', { name: 'Revoke' }).click()
  await editor.getByRole('alertdialog').getByRole('button', { name: 'Revoke' }).click()
  await editor.getByText('Link revoked').waitFor()
  // The update is already on the reader's screen, so it takes a reload to see that the link is
  // dead.
  await page.reload()
  await page.getByText('This link doesn’t work').waitFor()
})
