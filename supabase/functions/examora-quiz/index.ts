import { createHash } from 'node:crypto'
import { z } from 'zod'
import { readTypedNumber } from '#lib/numericText.ts'
import { isObject, readList, readObject, readText } from '#lib/read.ts'
import { storableText } from '#lib/text.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { objectStoreOf } from '../_shared/files/objectStoreOf.ts'
import { presign } from '../_shared/files/presign.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readDevice } from '../_shared/mail/readDevice.ts'
import { keyedDigest } from '../_shared/outside/codes.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { callerNetwork } from '../_shared/rights/callerAddress.ts'

const token = z.string().regex(/^[0-9a-f]{24}$/)
const id = z.uuid()
/** One pasted sign that no database keeps would hold up all answers after it. */
const written = (most: number) => z.string().max(most).transform(storableText)

/** Texts, chosen options, a number as it was typed, a column for each row, a point of a scale. */
const answer = z.union([
  written(50_000),
  z.number(),
  z.array(id).max(200),
  z.object({ text: z.string().max(100), locale: z.string().max(20) }),
  z.record(id, z.number().int().min(0).max(100)),
  z.null(),
])

const entry = z.object({
  question: id,
  answer,
  isFlagged: z.boolean().default(false),
  /** The window, and its how manieth answer to the question. */
  writer: z.string().min(1).max(60),
  step: z.int().min(1).max(10_000_000),
  /** The answer that it replaces, if there was one. */
  afterWriter: z.string().max(60).nullish(),
  afterStep: z.int().nullish(),
})

const signal = z.object({
  kind: z.enum(['tab_switch', 'copy_paste', 'right_click', 'fullscreen_exit']),
  /** Seconds since it happened. */
  ago: z.int().min(0).max(86_400),
  seconds: z.int().min(0).max(86_400).nullish(),
  detail: written(300).nullish(),
})

export const body = z.discriminatedUnion('action', [
  z.object({ action: z.literal('open'), token }),
  z.object({ action: z.literal('begin'), token }),
  z.object({
    action: z.literal('take'),
    token,
    answers: z.array(entry).max(500),
    signals: z.array(signal).max(100).default([]),
    isFinal: z.boolean(),
  }),
  z.object({
    action: z.literal('ask'),
    token,
    accommodations: z.array(z.string().min(1).max(100)).min(1).max(20),
    reason: written(5000),
    hasPapers: z.boolean(),
  }),
  z.object({ action: z.literal('practise'), token }),
  z.object({ action: z.literal('score'), token, answers: z.record(id, answer) }),
])

/** People write numbers as they are used to: "12,5" and "12.5" are the same answer. */
const readAnswer = (given: unknown) => {
  if (!isObject(given) || typeof given.text !== 'string') return given
  const { number } = readTypedNumber(given.text, localeOf(readText(given.locale, 'en')), {
    decimals: true,
    negative: true,
  })
  return { text: given.text, number: number || null }
}

function localeOf(asked: string): string {
  try {
    return Intl.getCanonicalLocales(asked)[0] ?? 'en'
  } catch {
    return 'en'
  }
}

/** The same for one person whenever they look, and another for the next one. */
const placeOf = (person: unknown, question: unknown) =>
  createHash('sha256').update(`${person} ${question}`).digest('hex')

/** Where a candidate gets a stored picture, if it is one of this workspace's tests. */
function pictureAddress(host: FunctionHost, workspaceId: unknown, stored: unknown) {
  const path = readText(stored, '')
  const isOwn = path.startsWith(`${workspaceId}/examora/images/`) && !path.includes('..')
  return isOwn
    ? presign(objectStoreOf(host), { method: 'GET', path, expiresIn: 6 * 3600 })
    : undefined
}

function withPictures(
  host: FunctionHost,
  workspaceId: unknown,
  question: Record<string, unknown>,
): Record<string, unknown> {
  const content = readObject(question.content)
  const image = pictureAddress(host, workspaceId, content.image)
  return { ...question, content: { ...content, image } }
}

/** What a candidate gets: the paper in their own order. */
function shown(host: FunctionHost, answer: unknown) {
  const visit = readObject(answer)
  if (!visit.state) {
    throw new Refusal(404, 'not_found', 'This link leads nowhere. Check that you have all of it.')
  }
  const { id: person, workspace_id, ...found } = visit
  const open = { ...found, logo: pictureAddress(host, workspace_id, visit.logo) }
  if (!visit.paper) return open
  const paper = readObject(visit.paper)
  const sections = readList(paper.sections)
    .map(readObject)
    .map(({ isShuffled, ...section }) => {
      const questions = readList(section.questions)
        .map(readObject)
        .map((question) => withPictures(host, workspace_id, question))
      if (isShuffled === true) {
        questions.sort((a, b) => (placeOf(person, a.id) < placeOf(person, b.id) ? -1 : 1))
      }
      return { ...section, questions }
    })
  return { ...open, paper: { ...paper, sections } }
}

/** The page on which people take a test: shows it, stores each answer, and ends it. No key ever passes here. */
export default openToOutsiders(async (request, host) => {
  const asked = await readBody(request, body)
  const db = asService(host)
  const p_token = asked.token
  const network = () => keyedDigest(host, `visitor ${callerNetwork(request)}`).slice(0, 32)
  const { device, browser } = readDevice(request)
  const p_device = `${browser} on ${device === 'desktop' ? 'a computer' : `a ${device}`}`

  switch (asked.action) {
    case 'open': {
      const found = dataOf(await db.rpc('examora_open', { p_token, p_network: network() }))
      return reply(shown(host, found))
    }
    case 'begin':
      return reply(shown(host, dataOf(await db.rpc('examora_begin', { p_token, p_device }))))
    case 'take': {
      const answers = asked.answers.map((each) => ({ ...each, answer: readAnswer(each.answer) }))
      const found = dataOf(
        await db.rpc('examora_take', {
          p_token,
          p_answers: answers as never,
          p_signals: asked.signals,
          p_is_final: asked.isFinal,
          p_device,
        }),
      )
      return reply(shown(host, found))
    }
    case 'ask': {
      const found = dataOf(
        await db.rpc('examora_ask', {
          p_token,
          p_accommodations: asked.accommodations,
          p_reason: asked.reason,
          p_has_papers: asked.hasPapers,
        }),
      )
      return reply(shown(host, found))
    }
    case 'practise':
      return reply(
        shown(
          host,
          dataOf(await db.rpc('examora_practice', { p_code: p_token, p_network: network() })),
        ),
      )
    case 'score': {
      const given = Object.entries(asked.answers).map(([key, value]) => [key, readAnswer(value)])
      const score = dataOf(
        await db.rpc('examora_practice', {
          p_code: p_token,
          p_network: network(),
          p_answers: Object.fromEntries(given),
        }),
      )
      if (!score) throw new Refusal(404, 'not_found', 'This practice has ended.')
      return reply({ state: 'scored', score: readObject(score) })
    }
  }
})
