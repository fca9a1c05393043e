/*
 * Has drawLogo draw an icon from a prompt and a style, under the name of the app that it is for.
 * The handler identifies the caller, checks the body and replies with the result.
 */
import { z } from 'zod'
import { drawLogo } from '../_shared/brands/drawLogo.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({
  workspace_id: z.guid(),
  prompt: z.string().trim().min(1).max(2000),
  app_id: z.string().min(1).max(50),
  app_name: z.string().min(1).max(100),
  style: z.string().trim().min(1).max(50),
})

/** Draws another icon for an app. The one that it has stays until somebody takes the new one. */
export default async function regenerateIcon(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { workspace_id, prompt, app_id, app_name, style } = await readBody(request, body)
  // As when a logo is drawn, whether the person may draw in this workspace is left to drawLogo.
  // The app's id goes into the metadata alone, where it tells which app the result is for.
  const logo = await drawLogo(host, person, {
    workspaceId: workspace_id,
    name: app_name,
    prompt,
    style,
    subject: 'the icon of an app',
    metadata: { app_id, app_name },
    signal: request.signal,
  })
  return reply({ logo })
}
