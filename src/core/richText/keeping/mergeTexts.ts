import type { Schema } from '@tiptap/pm/model'
import { Transform } from '@tiptap/pm/transform'
import type { RichDocument } from '#lib/richText/document.ts'
import { stepsBetween } from './keepText.ts'
import { rebase } from './rebase.ts'

/**
 * What two people made of one text, together: for texts that are stored when their writer says so, and not while they
 * type. Nothing that either of them wrote is lost.
 */
export function mergeTexts(
  schema: Schema,
  base: RichDocument,
  own: RichDocument,
  theirs: RichDocument,
): RichDocument {
  const [began, typed, stored] = [base, own, theirs].map((text) => schema.nodeFromJSON(text))
  const merged = new Transform(typed!)
  rebase(merged, stepsBetween(began!, typed!), stepsBetween(began!, stored!))
  return merged.doc.toJSON() as RichDocument
}
