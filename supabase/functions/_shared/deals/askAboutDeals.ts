import { z } from 'zod'
import type { AiApp } from '#lib/ai/services.ts'
import { askModel } from '../ai/askModel.ts'
import type { FunctionHost } from '../host.ts'
import { requireWorkspaceRole } from '../rights/access.ts'
import { caller } from '../rights/caller.ts'

/** A deal as the page sums it up for a model. */
export const dealSummary = z.record(z.string().max(100), z.unknown())

interface Question<T> {
  /** Where the question was asked. */
  app: AiApp
  workspaceId: string
  task: string
  about: object
  answer: z.ZodType<T>
}

/** Asks a model about deals, on the budget of whoever asks. */
export async function askAboutDeals<T>(
  request: Request,
  host: FunctionHost,
  { app, workspaceId, task, about, answer }: Question<T>,
): Promise<T> {
  const person = await caller(request, host)
  await requireWorkspaceRole(person, workspaceId, 'editor')
  return askModel(host, {
    payer: { userId: person.user.id, app, workspaceId },
    task,
    records: about,
    answer,
    signal: request.signal,
  })
}
