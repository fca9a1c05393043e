import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { deliverMail } from './deliverMail.ts'

it('sends a letter to one person, whatever someone has typed as the address', async () => {
  const letter = { subject: 'Your equity', html: '', text: '' }
  const context = { env: () => undefined, folder: '/dev/null/none', log: () => {} }
  await expect(
    deliverMail({ ...letter, to: 'ann@example.com, everyone@example.com' }, context),
  ).rejects.toThrow('none of the recipients')
})

it('forgets kept letters after a month, and nothing else in their folder', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'mail-'))
  const mail = join(folder, 'mail')
  await mkdir(mail)
  const old = '2020-01-05T10-00-00-000Z-abcdef12.html'
  for (const name of [old, 'notes.txt']) await writeFile(join(mail, name), '')
  const context = { env: () => undefined, folder, log: () => {} }
  await deliverMail({ to: 'ann@example.com', subject: 'Hello', html: '', text: '' }, context)
  const names = await readdir(mail)
  expect(names).toHaveLength(3)
  expect(names).toContain('notes.txt')
  expect(names).not.toContain(old)
  await rm(folder, { recursive: true })
})
