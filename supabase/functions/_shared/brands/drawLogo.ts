import { z } from 'zod'
import type { Json } from '#lib/database.generated.ts'
import { askModel } from '../ai/askModel.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { requireWorkspaceRole } from '../rights/access.ts'
import type { Caller } from '../rights/caller.ts'

/** Only these are drawn; whatever could run, move, or write letters in a font that others lack isn't among them. */
const shapes =
  'svg|g|defs|title|desc|path|rect|circle|ellipse|line|polyline|polygon|linearGradient|radialGradient|stop|' +
  'clipPath|mask|pattern|symbol|marker|filter|fe(?!Image)[A-Z]\\w+'
const otherElement = new RegExp(`<(?!/?(${shapes})[\\s/>])`)

/** Shapes alone. Signs written as codes could hide an address, and no shape needs them. */
const drawing = z.object({
  svg: z
    .string()
    .trim()
    .max(60_000)
    .regex(/^<svg\b[\s\S]*<\/svg>$/, 'Only one <svg> element, without anything around it.')
    .refine((svg) => /<svg[^>]*\sviewBox="/.test(svg), { error: 'It needs a viewBox.' })
    .refine((svg) => !otherElement.test(svg) && !/\son\w+\s*=|[&\\]/i.test(svg), {
      error: 'Draw with shapes and gradients alone: no text, images, styles or scripts.',
    })
    .refine((svg) => !/(href|url)\s*[=(]\s*["']?\s*(?!["']?#)|(image(-set)?|src)\(/i.test(svg), {
      error: 'It may refer to nothing outside itself.',
    })
    .refine((svg) => /<(path|rect|circle|ellipse|line|polyline|polygon)\s/.test(svg), {
      error: 'It needs shapes that can be seen.',
    }),
})

interface Order {
  workspaceId: string
  name: string
  /** What the person asks for, in their words. */
  prompt: string
  style: string
  colors?: readonly string[]
  /** What is drawn: a logo's mark, or the icon of an app. */
  subject: string
  metadata?: Json
  signal: AbortSignal
}

/** Has a mark drawn, and keeps it among those of the workspace. */
export async function drawLogo(host: FunctionHost, person: Caller, order: Order) {
  const { workspaceId, name, prompt, style, colors = [], subject, metadata = {} } = order
  await requireWorkspaceRole(person, workspaceId, 'editor')
  const { svg } = await askModel(host, {
    payer: { userId: person.user.id, app: 'emblaro', workspaceId },
    task:
      `Draw ${subject} as an SVG, the way an experienced designer would: few clear shapes on a grid of 0 0 64 64, ` +
      'balanced, recognisable at 16 pixels, on a transparent ground. The mark alone, without letters or words.',
    input: [
      `For: ${name}`,
      `Wished for: ${prompt}`,
      `Style: ${style}`,
      ...(colors.length > 0 ? [`Colours: ${colors.join(', ')}`] : []),
    ],
    answer: drawing,
    longest: 12_000,
    signal: order.signal,
  })
  // Shown as a picture, it needs to say what it is.
  const whole = svg.includes('xmlns=')
    ? svg
    : svg.replace('<svg', '<svg xmlns="http://www.w3.org/2000/svg"')
  return dataOf(
    await asService(host)
      .from('emblaro_logos')
      .insert({
        workspace_id: workspaceId,
        created_by: person.user.id,
        name,
        svg_code: whole,
        prompt,
        style,
        metadata,
      })
      .select()
      .single(),
  )
}
