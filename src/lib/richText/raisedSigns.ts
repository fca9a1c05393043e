const raised = new Map(
  [...'0123456789+-−=()n'].map((sign, i) => [sign, [...'⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻⁼⁽⁾ⁿ'][i]!]),
)
const lowered = new Map(
  [...'0123456789+-−=()'].map((sign, i) => [sign, [...'₀₁₂₃₄₅₆₇₈₉₊₋₋₌₍₎'][i]!]),
)

/** Exponents and indices as signs of their own, as 10⁶ isn't 106, nor CO₂ CO2. Other texts stay as they are. */
export function raisedSigns(text: string, tag: 'sup' | 'sub'): string {
  const signs = tag === 'sup' ? raised : lowered
  const plain = [...text.trim()]
  return plain.length > 0 && plain.every((sign) => signs.has(sign))
    ? plain.map((sign) => signs.get(sign)).join('')
    : text
}
