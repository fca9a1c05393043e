/** A title as a part of an address: "Billing & Invoices!" as "billing-invoices". One in another script keeps its letters. */
export function slugOf(title: string): string {
  const text = title.toLowerCase()
  const slug = joined(text, /[^a-z0-9]+/g)
  return slug || joined(text, /[^\p{L}\p{M}\p{N}]+/gu)
}

const joined = (text: string, between: RegExp) => text.replace(between, '-').replace(/^-|-$/g, '')
