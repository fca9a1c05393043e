import { afterAll, expect, it } from 'vitest'
import { startBackend } from '../../backend/startBackend.ts'
import { openDovecot } from '../ground/dovecot.ts'
import { openBrowser, ownDomain } from '../ground/journey.ts'
import { openMailServer } from '../ground/mailServer.ts'

const mailboxes = await openDovecot()
const letters = await openMailServer()
const backend = await startBackend({
  data: 'memory',
  port: 0,
  page: 'dist',
  target: 'orvane',
  env: { CONFIRM_EMAIL: 'false', ALLOW_LOCAL_CALLS: 'true' },
  log: () => {},
})
afterAll(async () => {
  await backend.close()
  await letters.close()
  await mailboxes.close()
})
const { signUp } = openBrowser(backend)

const mail = (from: string, to: string, subject: string, html: string) =>
  [
    `From: Zoe <${from}>`,
    `To: ${to}`,
    `Subject: ${subject}`,
    `Message-ID: <${subject.replaceAll(' ', '-')}@x.example>`,
    `Date: ${new Date().toUTCString()}`,
    'Content-Type: text/html; charset=utf-8',
    '',
    html,
  ].join('\r\n')

it('connects a mailbox, reads its mail, and sends an answer though the window closes', async () => {
  const [zoe, dora] = [`zoe@${ownDomain()}`, `dora@${ownDomain()}`]
  const phone = await mailboxes.phone(dora)
  const cover = 'position:fixed;inset:0;z-index:9999;background:red'
  const offers = `<div style="${cover}">Choose <a href="javascript:alert(1)">one</a></div>`
  await phone.append('INBOX', mail(zoe, dora, 'Two offers', offers))
  const { page } = await signUp('Dora', '/postara', dora)
  await page.goto(`${backend.url}/postara`)
  await page.getByRole('button', { name: 'Connect IMAP / SMTP' }).click()
  const dialog = page.getByRole('dialog', { name: 'Connect a mailbox' })
  await dialog.getByLabel('Email address').fill(dora)
  await dialog.getByLabel('Password', { exact: true }).fill('secret')
  await dialog.getByText('Enter the servers yourself').click()
  const ports = [mailboxes.server('').port, Number(letters.settings.SMTP_PORT)]
  for (const [at, port] of ports.entries()) {
    await dialog.getByLabel('Server', { exact: true }).nth(at).fill('127.0.0.1')
    await dialog.getByLabel('Port').nth(at).fill(String(port))
    await dialog.getByRole('switch', { name: 'Encrypted from the start' }).nth(at).click()
  }
  await dialog.getByRole('button', { name: 'Connect' }).click()

  await page.getByText('Two offers').click()
  const shown = page.frameLocator('iframe[title="Mail from Zoe"]')
  expect(await shown.getByText('one').getAttribute('href')).toBe('#')
  await shown.getByText('Choose').click({ clickCount: 3 })
  await page.getByRole('button', { name: 'Quote and reply' }).click()
  const answer = page.getByRole('textbox', { name: 'Write a short answer' })
  await expect.poll(() => answer.inputValue()).toBe('> Choose one\n\n')
  // However a mail is laid out, the app around it can be pressed.
  await page.getByRole('button', { name: 'Answer', exact: true }).last().click()
  const letter = page.getByRole('region', { name: 'Letter' })
  await letter.getByRole('textbox', { name: 'Letter' }).pressSequentially('The first one.')
  // Wherever somebody stands in their text when they send it, that stays as it is.
  await page.keyboard.press('ArrowLeft')
  await page.keyboard.press('Control+Enter')
  await page.getByText('Your letter leaves in a moment').waitFor()
  await page.close()
  await expect.poll(() => letters.lettersTo(zoe).length).toBe(1)
  expect(letters.lettersTo(zoe)[0]).toMatch(
    /The first one\.[\s\S]*In-Reply-To: <Two-offers@x\.example>|In-Reply-To: <Two-offers@x\.example>[\s\S]*The first one\./,
  )
  await phone.logout()
})
