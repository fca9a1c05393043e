/*
 * Runs writing tasks on a mail thread and a draft. Every action passes the same gate first: access
 * to the mailbox, then the owner's consent in ai_since. They also share one input, made of the
 * subject, the mails and the draft. After that the ways part: the two smart actions wait for a
 * short answer of a fixed shape, and the others stream their text as it comes.
 */
import { z } from 'zod'
import { askModel } from '../_shared/ai/askModel.ts'
import { streamAnswer } from '../_shared/ai/streamAnswer.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { requireBox } from '../_shared/mail/box/mayUse.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

const digest = z.object({
  from: z.string().max(500),
  body: z.string().max(10_000),
  date: z.string().max(100),
})
/**
 * These fields are spread into each shape below, so the code before the branches can read them
 * whatever the action. The defaults let a caller leave out the thread, subject or draft.
 */
const letter = {
  account_id: z.guid(),
  threadMessages: z.array(digest).max(20).default([]),
  subject: z.string().max(1000).default(''),
  currentDraft: z.string().max(50_000).default(''),
}

/**
 * The keys also make up the list of accepted actions in the schema. A task added here can be
 * called at once and is streamed, without a branch of its own.
 */
const tasks = {
  draft_reply:
    'Write an answer to the last mail, in its language, in the name of whoever was written to and in the tone that is named. Promise nothing that the mails don’t say. Write the text alone, without a subject.',
  improve:
    'Rewrite this letter in the tone that is named. Keep its language, its facts and its length.',
  expand: 'Write this letter out in more detail. Add no facts. Keep its language.',
  shorten: 'Shorten this letter to what its reader needs. Keep its language.',
  fix: 'Correct spelling and grammar of this letter, and change nothing else.',
  translate: 'Translate this letter into the language that is named.',
  summarize:
    'Say in three short lines what these mails are about, what was decided, and what is to be done by whom.',
} as const

export const body = z.union([
  z.object({ action: z.literal('smart_replies'), ...letter }),
  z.object({ action: z.literal('smart_compose'), ...letter }),
  z.object({
    action: z.enum(Object.keys(tasks) as [keyof typeof tasks, ...(keyof typeof tasks)[]]),
    ...letter,
    tone: z.string().max(50).optional(),
    language: z.string().max(50).optional(),
  }),
])

/** Writes for people about their mail, once the mailbox's owner has let models read it, and on the budget of who asks. */
export default async function ai(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const asked = await readBody(request, body)
  const { account_id, threadMessages, subject, currentDraft } = asked
  await requireBox(person, account_id)
  const account = dataOf(
    await person.db.from('postara_accounts').select('ai_since').eq('id', account_id).single(),
  )
  // Access to the mailbox isn't enough: people who share it can't use models on its mail until
  // ai_since is set. This has to stay ahead of the model calls.
  if (!account.ai_since) {
    throw new Refusal(
      403,
      'not_agreed',
      'The owner of this mailbox hasn’t let models read it. That is set under AI in its settings.',
    )
  }
  const payer = { userId: person.user.id, app: 'postara' as const }
  const mails = threadMessages.map(
    ({ from, body: text, date }) => `From ${from}, ${date}:\n${text}`,
  )
  // An empty draft is left out entirely, so the model isn't shown a heading with nothing under it.
  // The mails keep the order in which the caller sent them, which is what “the last mail” in the
  // tasks relies on.
  const input = [
    `Subject: ${subject}`,
    ...mails,
    ...(currentDraft ? [`The letter as it stands:\n${currentDraft}`] : []),
  ]

  if (asked.action === 'smart_replies') {
    // The limits stand in the schema as well as in the task: at most three suggestions of up to
    // 200 characters each.
    const answer = z.object({ suggestions: z.array(z.string().max(200)).max(3) })
    const task =
      'Suggest three short answers to the last mail, each of one sentence and different in what it says, in the mail’s language.'
    return reply(await askModel(host, { payer, task, input, answer, signal: request.signal }))
  }
  if (asked.action === 'smart_compose') {
    const answer = z.object({ completion: z.string().max(300) })
    const task =
      'Go on with the letter from where it ends, by at most one sentence, in its language. Give only what comes next; an empty text where it is complete.'
    return reply(await askModel(host, { payer, task, input, answer, signal: request.signal }))
  }
  const { action, tone, language } = asked
  // One sentence serves both tone and language, and tone comes first. For translate with language
  // “French” the task ends in “It is: French.”; with neither, it stays as written.
  const named = tone ?? language
  return streamAnswer(request, host, {
    payer,
    task: named ? `${tasks[action]} It is: ${named}.` : tasks[action],
    input: input.join('\n\n'),
  })
}
