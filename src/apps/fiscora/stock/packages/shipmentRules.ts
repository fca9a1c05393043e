export interface ShipmentFields {
  carrier?: string | null
  tracking_number?: string | null
  tracking_url?: string | null
  cost?: number | null
  currency?: string | null
}

/** What is wrong with a shipment, by field. */
export function validateShipment(
  companyId: string | null,
  packageId: string | null,
  shipment: ShipmentFields,
) {
  const issues: { field: string; code: string; message: string }[] = []
  const refuse = (isWrong: boolean, field: string, code: string, message: string) =>
    isWrong && issues.push({ field, code, message })
  const carrier = shipment.carrier?.trim() ?? ''
  const { tracking_number, tracking_url, cost, currency } = shipment
  refuse(!companyId, 'company_id', 'required', 'Company is required')
  refuse(!packageId, 'package_id', 'required', 'Package is required')
  refuse(!carrier, 'carrier', 'required', 'Carrier is required')
  refuse(carrier.length > 80, 'carrier', 'too_long', 'Carrier must be 80 characters or fewer')
  refuse(
    (tracking_number?.length ?? 0) > 80,
    'tracking_number',
    'too_long',
    'Tracking number must be 80 characters or fewer',
  )
  if (tracking_url) {
    const isLink = /^https?:\/\//i.test(tracking_url.trim())
    refuse(!isLink, 'tracking_url', 'invalid', 'Tracking URL must start with http:// or https://')
    refuse(
      isLink && tracking_url.trim().length > 500,
      'tracking_url',
      'too_long',
      'Tracking URL must be 500 characters or fewer',
    )
  }
  refuse(
    cost != null && !(Number.isFinite(cost) && cost >= 0),
    'cost',
    'invalid',
    'Cost must be a non-negative number',
  )
  refuse(
    currency != null && !/^[A-Z]{3}$/.test(currency.toUpperCase()),
    'currency',
    'invalid',
    'Currency must be a 3-letter ISO code',
  )
  return issues
}
