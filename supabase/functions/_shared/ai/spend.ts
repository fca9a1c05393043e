import type { AiApp } from '#lib/ai/services.ts'
import { readNumber, readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import type { Model } from './models.ts'

/** On whose budget a model works. */
export interface Payer {
  userId: string
  /** The app that asks, by its id. */
  app: AiApp
  workspaceId?: string
}

export interface Usage {
  input_tokens: number
  output_tokens: number
  /** In US dollars, from services that say so. */
  cost?: number
}

interface Outcome {
  usage?: Usage
  /** Why it failed, or that it was stopped. */
  failure?: { status: 'error' | 'cancelled'; message: string; httpStatus?: number }
}

/** Notes what a call has really cost, once, and gives that. The answer doesn't wait for a failure here. */
export type Settle = (outcome: Outcome) => Promise<number>

export const costOf = (
  { inputPrice, outputPrice }: Model,
  { input_tokens, output_tokens, cost }: Usage,
): number => cost ?? input_tokens * inputPrice + output_tokens * outputPrice

/**
 * Holds back the most that a call may cost, or refuses it when the month's budget is used up. Whoever
 * begins a call settles it, however it ends.
 */
export async function beginCall(
  host: FunctionHost,
  { userId, workspaceId, app }: Payer,
  model: Model,
  most: Usage,
  { isStreaming = false, onCost }: { isStreaming?: boolean; onCost?: (usd: number) => void } = {},
): Promise<Settle> {
  const data = dataOf(
    await asService(host).rpc('begin_ai_call', {
      p_user_id: userId,
      p_workspace_id: (workspaceId ?? null) as string,
      p_app: app,
      p_model: model.name,
      p_reserve: costOf(model, most),
      p_is_streaming: isStreaming,
    }),
  )
  const answer = readObject(data)
  const id = readText(answer.id, '')
  if (id) {
    let ended: Promise<number> | undefined
    return (outcome) => {
      if (ended) return ended
      ended = endCall(host, id, model, outcome).then((cost) => {
        onCost?.(cost)
        return cost
      })
      // Whoever asked may have left, and with them the request.
      host.finishLater(ended)
      return ended
    }
  }
  const cap = readNumber(answer.cap, 0)
  const budget = `$${cap.toFixed(2)} monthly AI budget`
  if (answer.is_spent) {
    const detail = `You've used the full ${budget} for this workspace.`
    throw new Refusal(402, 'spend_cap_exceeded', detail, { cap })
  }
  const free = readNumber(answer.free, 0)
  const needed = costOf(model, most)
  const detail = `This may cost up to $${needed.toFixed(2)}, and only $${free.toFixed(2)} of your ${budget} is free.`
  throw new Refusal(402, 'budget_too_low', detail, { cap })
}

async function endCall(
  host: FunctionHost,
  id: string,
  model: Model,
  { usage, failure }: Outcome,
): Promise<number> {
  const cost = usage ? costOf(model, usage) : 0
  const { error } = await asService(host).rpc('end_ai_call', {
    p_id: id,
    p_outcome: {
      status: failure?.status ?? 'success',
      ...(usage && {
        input_tokens: usage.input_tokens,
        output_tokens: usage.output_tokens,
        cost_usd: cost,
      }),
      ...(failure && { error_message: failure.message, http_status: failure.httpStatus ?? null }),
    },
  })
  if (error) console.error('What an AI call has cost could not be noted:', error)
  return cost
}
