import { rewriteFormula, type TableChange } from '#lib/formula/rewrite.ts'
import type { Vocabulary } from '#lib/formula/tokenize.ts'
import { readText } from '#lib/read.ts'
import { type DatabaseProperty, optionOf } from './model.ts'
import type { PropertyPatch } from './sheetChange.ts'

/** Formulas that name cells, as in B3, B3:C7 or B:B; the others don't care where rows and columns stand. */
const namesCells = /[a-z]{1,3}(?:\$?\d|:\$?[a-z])/i

/** New formulas for the columns whose formulas would mean something else after these changes. */
export function rewrittenFormulas(
  properties: readonly DatabaseProperty[],
  changes: readonly TableChange[],
  vocabulary: Vocabulary = 'sheet',
): Record<string, PropertyPatch> {
  const patches: Record<string, PropertyPatch> = {}
  for (const property of properties) {
    const formula = readText(optionOf(property, 'formula'), '')
    if (property.type !== 'formula' || !formula) continue
    const isAffected = changes.some(({ kind }) => kind === 'rename') || namesCells.test(formula)
    if (!isAffected) continue
    const next = changes.reduce((text, change) => rewriteFormula(text, change, vocabulary), formula)
    if (next !== formula) patches[property.id] = { options: { formula: next } }
  }
  return patches
}
