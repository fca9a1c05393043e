import { randomUUID } from 'node:crypto'
import { mkdir, readdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { createTransport } from 'nodemailer'
import { type Mail, toOne } from '#functions/_shared/mail/mail.ts'
import { sendAsSet } from '#functions/_shared/mail/sendAsSet.ts'
import { mailServer } from '#functions/_shared/mail/smtp.ts'
import type { BackendContext } from '../context.ts'

type MailContext = Pick<BackendContext, 'env' | 'folder' | 'log' | 'onMailKept'> &
  Partial<Pick<BackendContext, 'engine'>>

/**
 * Sends by the mail server of the settings and gives true; without one the message stays here. What the console
 * says about mail holds for both.
 */
export async function deliverMail(mail: Mail, context: MailContext): Promise<boolean> {
  const { engine } = context
  if (!engine) return hand(mail, context)
  const ask = async (name: string, args: Record<string, unknown>) => {
    const given = Object.keys(args).map((key, i) => `${key} => $${i + 1}`)
    const { rows } = await engine.asOwner((db) =>
      db.query<{ answer: unknown }>(
        `select public.${name}(${given}) as answer`,
        Object.values(args),
      ),
    )
    return rows[0]?.answer
  }
  return sendAsSet(mail, ask, (letter) => hand(letter, context))
}

async function hand(mail: Mail, context: MailContext): Promise<boolean> {
  const server = mailServer(context.env)
  if (server) await server.send(mail)
  else await keepMail(mail, context)
  return server !== undefined
}

export const mailFolderIn = (folder: string): string => join(folder, 'mail')

/** How long a kept message may be needed, in milliseconds: its links have ended by then. */
const keptFor = 30 * 24 * 60 * 60 * 1000
const fileTime = (time: number) => new Date(time).toISOString().replaceAll(/[:.]/g, '-')

/** The day for which a folder has been looked through: once is enough, and there may be many files. */
const cleared = new Map<string, string>()

/** Removes what is older. Names begin with their time. */
async function forgetMail(mailFolder: string, before: string): Promise<void> {
  const day = before.slice(0, 10)
  if (cleared.get(mailFolder) === day) return
  cleared.set(mailFolder, day)
  for (const name of await readdir(mailFolder)) {
    if (/^\d{4}-/.test(name) && name < before) await rm(join(mailFolder, name), { force: true })
  }
}

/** Keeps a message as a file to open and says where it is. Its links sign people in, so no log repeats them. */
async function keepMail(mail: Mail, { folder, log, onMailKept }: MailContext): Promise<void> {
  const about = `Mail to ${mail.to}: ${mail.subject}`
  // With everything in memory there is no other place to find them.
  if (!folder) return log(about, { links: mail.text.match(/\b[a-z]+:\/\/\S+/g) ?? [] })

  const { message } = await createTransport({ streamTransport: true, buffer: true }).sendMail({
    from: 'no-reply@localhost',
    ...toOne(mail),
  })
  const mailFolder = mailFolderIn(folder)
  await mkdir(mailFolder, { recursive: true, mode: 0o700 })
  const time = fileTime(Date.now())
  await forgetMail(mailFolder, fileTime(Date.now() - keptFor))
  const file = join(mailFolder, `${time}-${randomUUID().slice(0, 8)}`)
  // Whoever finds the message opens the page beside it.
  await writeFile(`${file}.html`, mail.html, { mode: 0o600 })
  await writeFile(`${file}.eml`, message, { mode: 0o600 })
  log(about, { file: `${file}.html` })
  onMailKept?.(`${file}.html`)
}
