import { fillIn } from '#lib/fillIn.ts'
import { readList, readObject, readText } from '#lib/read.ts'
import { dayIn } from '#lib/zone.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { letter } from '../mail/letter.ts'
import type { DueHandlers } from './handlers.ts'

/** Writes the letters that are due and hands them over to be sent. */
async function writeLetters(_: unknown, host: FunctionHost): Promise<void> {
  const db = asService(host)
  for (let round = 0; round < 40; round++) {
    const due = readList(dataOf(await db.rpc('examora_due_letters'))).map(readObject)
    if (due.length === 0) break
    for (const message of due) {
      const { mail: p_mail, written: p_written } = mailOf(host, message)
      const p_id = readText(message.id, '')
      dataOf(await db.rpc('examora_hand_over', { p_id, p_mail, p_written }))
    }
  }
  const next = dataOf(await db.rpc('examora_next_letter'))
  if (next) await db.rpc('schedule_work', { p_kind: 'examora-letters', p_due_at: next })
}

function mailOf(host: FunctionHost, message: Record<string, unknown>) {
  const text = (name: string) => readText(message[name], '')
  const link =
    text('link') || (text('token') && `${requiredEnv(host, 'PAGE_URL')}/quiz/${text('token')}`)
  const deadline = text('deadline')
  const fields = {
    candidate_name: text('candidate_name'),
    candidate_email: text('candidate_email'),
    assessment_name: text('assessment_name') || 'Skills',
    company_name: text('company_name'),
    duration: message.duration,
    deadline: deadline
      ? new Date(dayIn(text('zone'), deadline)).toLocaleDateString('en-US', {
          dateStyle: 'long',
          timeZone: 'UTC',
        })
      : 'it ends',
    assessment_link: link,
  }
  const plain = (written: string, facts = fields) => fillIn(written, facts, (value) => value)
  const subject = plain(text('subject')).replace(/\s+/g, ' ').slice(0, 300)
  // The link is a button of its own, so its line in the text goes.
  const hasLink = Boolean(link) && text('body').includes('{{assessment_link}}')
  const body = plain(text('body').replace(/^[ \t]*\{\{assessment_link\}\}[ \t]*$/gm, ''))
  const { html, text: written } = letter({
    to: text('candidate_email'),
    subject,
    heading: subject,
    paragraphs: body.split(/\n{2,}/).filter((part) => part.trim()),
    ...(hasLink && { button: { label: 'Open the assessment', link } }),
    from: text('company_name'),
    look: {
      company: text('company_name'),
      color: /^#[0-9a-f]{6}$/i.test(text('color')) ? text('color') : '#f59e0b',
      fontFamily: 'Inter',
      radius: 8,
      hasBar: false,
    },
  })
  const mail = {
    from_name: text('sender'),
    reply_to: text('reply_to') || null,
    // What people wrote may hold braces of its own, and nothing fills these in again.
    subject: '{{subject}}',
    html: html.replaceAll('{{', '{&#123;'),
    plain: '{{plain}}',
    fields: { subject, plain: written },
  }
  // For the team, without the link: whoever has it answers in the candidate's name.
  const shown = { ...fields, assessment_link: '[their own link]' }
  return { mail, written: { subject, body: plain(text('body'), shown) } }
}

/** A letter as a candidate gets it, to the colleague who wrote it. Its button leads to the app, not to a test. */
async function tryLetter(payload: unknown, host: FunctionHost): Promise<void> {
  const asked = readObject(payload)
  const { mail: p_mail } = mailOf(host, {
    ...asked,
    subject: `Test: ${readText(asked.subject, '')}`,
    candidate_name: 'Ida',
    assessment_name: 'Full-Stack Developer',
    duration: 45,
    deadline: new Date(Date.now() + 7 * 86_400_000).toISOString(),
    link: `${requiredEnv(host, 'PAGE_URL')}/examora`,
  })
  dataOf(
    await asService(host).rpc('examora_hand_over_trial', {
      p_workspace_id: readText(asked.workspace_id, ''),
      p_email: readText(asked.candidate_email, ''),
      p_mail,
    }),
  )
}

/** Scores all results of an assessment anew, part by part. */
async function scoreAgain(payload: unknown, host: FunctionHost): Promise<void> {
  const p_assessment_id = readText(readObject(payload).assessment_id, '')
  let p_after: string | undefined
  do {
    const scored = await asService(host).rpc('examora_score_on', { p_assessment_id, p_after })
    p_after = dataOf(scored) ?? undefined
  } while (p_after)
}

export const examoraHandlers: DueHandlers = {
  'examora-care': async (_, host) => {
    dataOf(await asService(host).rpc('examora_care'))
  },
  'examora-end': async (_, host) => {
    while (dataOf(await asService(host).rpc('examora_end_due'))) {
      // Each call ends a part of them, so that those who are still at it get their turn.
    }
  },
  'examora-figures': async (payload, host) => {
    const p_assessment_id = readText(readObject(payload).assessment_id, '')
    dataOf(await asService(host).rpc('examora_count_figures', { p_assessment_id }))
  },
  'examora-letters': writeLetters,
  'examora-score': scoreAgain,
  'examora-try-letter': tryLetter,
}
