import type { FunctionHost } from '../host.ts'

export interface Model {
  name: string
  /** In US dollars for one token. */
  inputPrice: number
  outputPrice: number
}

/** What counts where no price is set, for a million tokens: nobody's budget may end without notice. */
const highPrice = { AI_INPUT_PRICE: 15, AI_OUTPUT_PRICE: 75 }

/** The models of the settings, with commas between them; their prices follow in the same order. */
export function modelsOf(host: FunctionHost): Model[] {
  if (!host.env('AI_BASE_URL')) return []
  const entries = (name: string) => (host.env(name) ?? '').split(',').map((entry) => entry.trim())
  const priceOf = (name: keyof typeof highPrice, i: number) => {
    const price = entries(name)[i]
    const isSet = price && Number(price) >= 0
    return (isSet ? Number(price) : highPrice[name]) / 1_000_000
  }
  return entries('AI_MODEL').flatMap((name, i) =>
    name
      ? [
          {
            name,
            inputPrice: priceOf('AI_INPUT_PRICE', i),
            outputPrice: priceOf('AI_OUTPUT_PRICE', i),
          },
        ]
      : [],
  )
}
