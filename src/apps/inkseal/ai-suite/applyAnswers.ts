import { queryClient } from '#core/data/queries.ts'
import { toast } from '#core/ui/toast.tsx'
import { readNumber, readText } from '#lib/read.ts'
import { nameKey, plural } from '#lib/text.ts'
import { readSuggestions, withoutPlaced } from '../editor/autoPlaceFields.ts'
import { toEditorField, toStoredField } from '../editor/editorFields.ts'
import type { SigningDocument } from '../records/documents.ts'
import { agreementFields, storeNewFields } from '../records/fields.ts'
import { type Signer, writeSigners } from '../records/signers.ts'
import { type AiAnswer, recordsIn } from './answers.ts'

/** Puts the proposed fields on the agreement's pages, beside none that are there already. */
export async function placeFields(
  { id, page_count }: SigningDocument,
  signers: readonly Signer[],
  result: AiAnswer,
): Promise<void> {
  const placed = readSuggestions({ result }, page_count ?? 1, signers)?.fields ?? []
  const known = await queryClient.fetchQuery({ ...agreementFields(id), staleTime: 0 })
  const fresh = withoutPlaced(placed, known.map(toEditorField))
  try {
    await storeNewFields(fresh.map((field) => toStoredField(field, id)))
    toast.success(`${plural(fresh.length, 'field')} placed`, {
      description: 'Check their places in the field editor before you send.',
    })
  } catch (error) {
    toast.error('The fields could not be placed', { description: (error as Error).message })
  }
}

/** The place of each signer that an answer names, counted from 0; nothing when it leaves one out. */
function orderOf(
  signers: readonly Pick<Signer, 'id' | 'name'>[],
  result: AiAnswer,
): Map<string, number> | undefined {
  const steps = recordsIn(result.recommended_order).map((step, i) => ({
    name: nameKey(readText(step.name, '')),
    position: readNumber(step.position, i + 1),
  }))
  const positions = [...new Set(steps.map(({ position }) => position))].sort((a, b) => a - b)
  const places = new Map<string, number>()
  for (const { id, name } of signers) {
    const at = steps.findIndex((step) => step.name === nameKey(name))
    const [step] = at < 0 ? [] : steps.splice(at, 1)
    if (!step) return undefined
    places.set(id, positions.indexOf(step.position))
  }
  return places
}

export async function applyOrder(
  agreement: SigningDocument,
  signers: readonly Signer[],
  result: AiAnswer,
): Promise<void> {
  const places = orderOf(signers, result)
  if (!places) {
    toast.error('This order doesn’t name every signer', { description: 'Ask for it again.' })
    return
  }
  await writeSigners(agreement.id, {
    signers: Array.from(places, ([id, order_position]) => ({ id, order_position })),
    signingOrder: result.signing_mode === 'parallel' ? 'parallel' : 'sequential',
  })
  toast.success('Signing order applied')
}
