/** What a company without any rate can begin with. */
export const usualRates = [
  { name: 'Standard rate', rate: 20, tax_class: 'standard', is_default: true },
  { name: 'Reduced rate', rate: 5, tax_class: 'reduced' },
  { name: 'Zero-rated', rate: 0, tax_class: 'zero' },
]
