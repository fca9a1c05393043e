/** A line of the price table that is being built. */
export interface PricingItem {
  name: string
  description: string
  quantity: number
  unitPrice: number
  /** In percent of the line. */
  discount: number
  isOptional: boolean
  /** Whether an optional item counts in the totals. */
  selected: boolean
}
