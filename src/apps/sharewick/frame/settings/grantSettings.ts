import { type JsonObject, readList } from '#lib/read.ts'

export interface GrantSettingsInput {
  /** The grant agreement's template. */
  html: string
  boardName: string
  boardEmail: string
  requireSig: boolean
  /** When to warn before a valuation runs out. */
  expiry: { enabled: boolean; email: boolean; windows: unknown }
}

/** Days before the expiry, each once, the earliest warning first. */
export function normalizeExpiryWindows(value: unknown): number[] {
  const days = readList(value).filter(
    (day): day is number => typeof day === 'number' && day >= 1 && day <= 365,
  )
  return [...new Set(days.map(Math.round))].sort((a, b) => b - a)
}

/**
 * The settings with the three grant blocks renewed and everything else as it was. Without existing
 * settings it is exactly the patch to save.
 */
export function mergeGrantSettings(
  existing: JsonObject | null | undefined,
  input: GrantSettingsInput,
  clock = () => new Date().toISOString(),
): JsonObject {
  const updated_at = clock()
  return {
    ...existing,
    grant_template: { html: input.html, updated_at },
    grant_signing: {
      board_signer_name: input.boardName.trim(),
      board_signer_email: input.boardEmail.trim().toLowerCase(),
      require_signature: input.requireSig,
      updated_at,
    },
    valuation_expiry: {
      enabled: input.expiry.enabled,
      email_admins: input.expiry.email,
      windows: normalizeExpiryWindows(input.expiry.windows),
      updated_at,
    },
  }
}
