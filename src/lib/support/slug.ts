/** A title as a part of an address: "Billing & Invoices!" as "billing-invoices". */
export const slugOf = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
