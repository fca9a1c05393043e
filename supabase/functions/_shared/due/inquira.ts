import { isEmail } from '#lib/email.ts'
import { readList, readObject, readText } from '#lib/read.ts'
import { counted } from '#lib/text.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { removeListed } from '../files/removeListed.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { countLetter, isThrottled } from '../mail/countLetter.ts'
import { letter } from '../mail/letter.ts'
import type { DueHandlers } from './handlers.ts'

/** Tells whomever a form's author has named that answers came in: all of them in one letter. */
async function tellOfAnswers(payload: unknown, host: FunctionHost): Promise<void> {
  const db = asService(host)
  const formId = readText(readObject(payload).form_id, '')
  const form = dataOf(
    await db
      .from('inquira_forms')
      .select('workspace_id, title, settings')
      .eq('id', formId)
      .not('user_id', 'is', null)
      .maybeSingle(),
  )
  if (!form) return
  const recipients = readText(readObject(form.settings).submissionAlertRecipients, '')
    .split(',')
    .map((address) => address.trim())
    .filter(isEmail)
    .slice(0, 20)
  const news = dataOf(
    await db.rpc('inquira_news', { p_form_id: formId, p_recipients: [...new Set(recipients)] }),
  )
  let pause: unknown
  for (const { recipient, count, until, names } of news) {
    try {
      await countLetter(host, {
        to: recipient,
        workspaceId: form.workspace_id,
        about: `form ${formId}`,
      })
    } catch (error) {
      if (!isThrottled(error)) throw error
      pause = error
      continue
    }
    // What visitors typed is cut short, and can't be pressed.
    const latest = readList(names).map((name) => String(name).replace(/[/:]+/g, ' ').slice(0, 40))
    await host.sendMail(
      letter({
        to: recipient,
        subject: `${counted(count, 'new answer')} to “${form.title}”`
          .replace(/\s+/g, ' ')
          .slice(0, 200),
        heading: counted(count, 'new answer'),
        paragraphs: [
          `They came in for the form “${form.title}”.`,
          ...(latest.length ? [`The latest are from ${latest.join(', ')}.`] : []),
        ],
        button: {
          label: 'Read the answers',
          link: `${requiredEnv(host, 'PAGE_URL')}/inquira/forms/${formId}/responses`,
        },
        note: 'The form’s author has asked for these letters to reach you. Answer there if you don’t want them.',
        from: 'Inquira',
      }),
    )
    dataOf(
      await db.rpc('inquira_told_news', { p_form_id: formId, p_to: recipient, p_until: until }),
    )
  }
  // Who gets letters of many forms has to wait for some, and hears of these answers later.
  if (pause) throw pause
}

/** Writes what a workflow says to whoever answered. One that has to wait is tried again later. */
async function writeToRespondent(payload: unknown, host: FunctionHost): Promise<void> {
  const { to, subject, text, workspace_id, form_id, form_name } = readObject(payload)
  const address = readText(to, '')
  await countLetter(host, {
    to: address,
    workspaceId: readText(workspace_id, ''),
    about: `form ${readText(form_id, '')}`,
  })
  const heading = readText(subject, '') || readText(form_name, '')
  await host.sendMail(
    letter({
      to: address,
      subject: heading.replace(/\s+/g, ' ').slice(0, 200),
      heading,
      paragraphs: readText(text, '').split(/\n{2,}/),
      note: `You get this because somebody entered this address in the form “${readText(form_name, '')}”. If it wasn’t you, ignore it.`,
      from: 'Inquira',
    }),
  )
}

export const inquiraHandlers: DueHandlers = {
  'inquira-letter': writeToRespondent,
  'inquira-alert': tellOfAnswers,
  'inquira-care': async (_, host) => {
    // In parts, between which everybody else has their turn. What is left after that waits for the next hour.
    for (let part = 0; part < 50; part += 1) {
      if (!dataOf(await asService(host).rpc('inquira_care'))) return
    }
  },
  'inquira-remove-files': removeListed,
}
