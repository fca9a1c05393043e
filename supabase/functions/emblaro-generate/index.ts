/*
 * Takes a name, a prompt, a style and up to five colors, and has drawLogo draw a logo's mark from
 * them. The work here is to identify the caller, check the body and pass on the request's signal.
 */
import { z } from 'zod'
import { drawLogo } from '../_shared/brands/drawLogo.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

const color = z.string().regex(/^#[\da-f]{6}$/i)

export const body = z.object({
  workspace_id: z.guid(),
  name: z.string().trim().min(1).max(100),
  prompt: z.string().trim().min(1).max(2000),
  style: z.string().trim().min(1).max(50),
  colors: z.array(color).max(5).default([]),
})

/** Draws a logo's mark. */
export default async function generateLogo(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { workspace_id, colors, ...asked } = await readBody(request, body)
  // No role is checked in this handler: drawLogo gets the person and the workspace and turns away
  // those who may not draw there. The colors go in twice, for the drawing and as metadata, and are
  // an empty list where none were sent.
  const logo = await drawLogo(host, person, {
    ...asked,
    colors,
    workspaceId: workspace_id,
    subject: 'the mark of a logo',
    metadata: { colors },
    signal: request.signal,
  })
  return reply({ logo })
}
