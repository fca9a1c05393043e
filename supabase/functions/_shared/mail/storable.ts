/**
 * What somebody wrote, as the database takes it: without the one sign that it can't hold, and with none cut in half.
 * Otherwise a single mail would keep all that came after it waiting.
 */
export const storable = (
  text: string | null | undefined,
  most = Number.POSITIVE_INFINITY,
): string => (text ?? '').replaceAll('\0', '').slice(0, most).toWellFormed()
