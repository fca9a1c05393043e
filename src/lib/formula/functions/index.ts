import { dateFunctions } from './dates.ts'
import type { FormulaFunction } from './define.ts'
import { logicFunctions } from './logic.ts'
import { lookupFunctions } from './lookup.ts'
import { moneyFunctions } from './money.ts'
import { numberFunctions } from './numbers.ts'
import { textFunctions } from './texts.ts'

const all = {
  ...numberFunctions,
  ...moneyFunctions,
  ...textFunctions,
  ...dateFunctions,
  ...logicFunctions,
  ...lookupFunctions,
}

export type FunctionName = keyof typeof all

/** Every function by its name in capitals. */
export const functions: ReadonlyMap<string, FormulaFunction> = new Map(Object.entries(all))
