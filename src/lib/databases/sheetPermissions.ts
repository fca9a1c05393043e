/** What a spreadsheet key can be allowed to do with rows. */
export const sheetPermissions = ['read', 'create', 'update', 'delete'] as const

export type SheetPermission = (typeof sheetPermissions)[number]

/** What webhooks are told of a tab's rows. */
export const sheetEvents = ['row.created', 'row.updated', 'row.deleted'] as const

/** Rows of one call to the interface for programs. */
export const mostRecords = 1000
