import {
  type AnswerLine,
  type AnswerUsage,
  type MessagePart,
  textOf,
  withPart,
} from '#lib/assistant.ts'
import { readPage } from '../_shared/ai/readPage.ts'
import { stopWith, streamLines } from '../_shared/ai/streamLines.ts'
import { streamModel } from '../_shared/ai/streamModel.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal } from '../_shared/reply.ts'
import { type Caller, caller } from '../_shared/rights/caller.ts'
import { type AskedMessage, body } from './asked.ts'
import { briefing, historyOf, keptAttachments, questionOf } from './messages.ts'
import { changeText, tools } from './tools.ts'

export { body }

/** Shorter than money is held back for a call. */
const longestStream = 8 * 60_000

/** Goes on with a chat. The answer comes as it is written, and is kept as far as it came. */
export default async function aiChat(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const asked = await readBody(request, body)
  const { workspaceId, pageId, conversationId } = asked
  const [place, page, persona, history] = await Promise.all([
    readPlace(person, workspaceId),
    pageId ? readPage(person, pageId) : undefined,
    asked.personaId ? readPersona(person, asked.personaId) : undefined,
    readHistory(person, host, asked),
  ])
  if (page && page.workspaceId !== workspaceId) throw notOpen('page')

  const stopping = stopWith(request)
  const known = history.find(({ id }) => id === asked.answerId)
  if (known && !known.is_stopped) {
    // Asked again because the connection broke, while the answer was written to its end.
    return streamLines<AnswerLine>(host, stopping, async (send) => {
      for (const part of known.parts as unknown as MessagePart[]) send(part)
      if (known.usage) send({ type: 'usage', ...(known.usage as unknown as AnswerUsage) })
      send({ type: 'end' })
    })
  }
  const answer = await streamModel(host, {
    payer: { userId: person.user.id, app: 'jotwell', workspaceId },
    model: asked.model ?? undefined,
    longest: 8000,
    signal: AbortSignal.any([stopping.signal, AbortSignal.timeout(longestStream)]),
    tools: place.canChange ? [...tools, ...(page ? [changeText] : [])] : [],
    messages: [
      briefing({ ...place, page, persona, selection: asked.selection }),
      ...historyOf(history.filter(({ id }) => id !== asked.questionId && id !== asked.answerId)),
      questionOf(asked),
    ],
  })

  return streamLines<AnswerLine>(host, stopping, async (send) => {
    let parts: MessagePart[] = []
    let usage: AnswerUsage | undefined
    try {
      for await (const part of answer) {
        send(part)
        if (part.type !== 'usage') parts = withPart(parts, part)
        else {
          const { type: _, ...figures } = part
          usage = figures
        }
      }
    } catch (error) {
      // What broke is asked again, and would then stand there twice.
      if (!stopping.signal.aborted) throw error
    }
    // A proposal that was stopped halfway has no input.
    const whole = parts.filter((part) => part.type !== 'tool_call' || part.input !== undefined)
    await keepConversation(person, host, asked)
    dataOf(
      await asService(host).rpc('add_ai_messages', {
        p_conversation_id: conversationId,
        p_messages: [
          {
            id: asked.questionId,
            role: 'user',
            text: asked.text,
            attachments: keptAttachments(asked.attachments),
          },
          {
            id: asked.answerId,
            role: 'assistant',
            text: textOf(whole),
            parts: whole,
            is_stopped: stopping.signal.aborted,
            usage,
          },
        ] as never,
      }),
    )
    send({ type: 'end' })
  })
}

const notOpen = (what: string) => new Refusal(404, 'not_found', `This ${what} is not open to you.`)

async function readPlace({ db, user }: Caller, workspaceId: string) {
  const data = dataOf(
    await db
      .from('workspace_members')
      .select('role, workspaces (name)')
      .eq('workspace_id', workspaceId)
      .eq('user_id', user.id)
      .maybeSingle(),
  )
  // A guest sees single companies, and nothing of the notes.
  if (!data || data.role === 'guest') throw notOpen('workspace')
  return { workspaceName: data.workspaces?.name ?? '', canChange: data.role !== 'viewer' }
}

async function readPersona({ db }: Caller, id: string): Promise<string | undefined> {
  const data = dataOf(
    await db.from('jotwell_ai_personas').select('system_prompt').eq('id', id).maybeSingle(),
  )
  return data?.system_prompt
}

/** What was said before in a chat; nothing in a new one. */
async function readHistory({ db }: Caller, host: FunctionHost, asked: AskedMessage) {
  const data = dataOf(
    await db
      .from('ai_messages')
      .select('id, role, text, parts, attachments, is_stopped, usage')
      .eq('conversation_id', asked.conversationId)
      .order('position', { ascending: false })
      .limit(100),
  )
  if (data.length > 0) return data.reverse()
  // Someone else's chat looks like a new one here.
  const { data: known } = await asService(host)
    .from('ai_conversations')
    .select('id')
    .eq('id', asked.conversationId)
    .maybeSingle()
  if (known) throw notOpen('chat')
  return []
}

/** Begins the chat with its first answer. */
async function keepConversation({ user }: Caller, host: FunctionHost, asked: AskedMessage) {
  dataOf(
    await asService(host)
      .from('ai_conversations')
      .upsert(
        {
          id: asked.conversationId,
          user_id: user.id,
          workspace_id: asked.workspaceId,
          page_id: asked.scope === 'page' ? (asked.pageId ?? null) : null,
          scope: asked.scope,
          title: asked.text.split('\n')[0]!.slice(0, 80),
        },
        { onConflict: 'id', ignoreDuplicates: true },
      ),
  )
}
