/** What a fresh look at one archived file found. */
export interface ArtifactCheck {
  /** It was archived at all. */
  present: boolean
  /** Its digest is the one that was kept. */
  ok: boolean
  expected: string | null
  actual: string | null
  sizeBytes: number | null
  error: string | null
}

export interface ArchiveCheck {
  reportId: string
  pdf: ArtifactCheck
  xlsx: ArtifactCheck
  /** Null where none was signed with the report. */
  statementOk: boolean | null
  /** Whether the signed lines and figures are those that were sealed. */
  sealOk: boolean
  status: string
  healed?: boolean
  healError?: string
  healSkipped?: string
}

export const hasMismatch = ({ pdf, xlsx, sealOk, statementOk }: ArchiveCheck): boolean =>
  !sealOk || statementOk === false || [pdf, xlsx].some(({ present, ok }) => present && !ok)
export const hasMissing = ({ pdf, xlsx }: ArchiveCheck): boolean => !pdf.present || !xlsx.present

export const sumUpSweep = (entries: readonly ArchiveCheck[]) => ({
  scanned: entries.length,
  ok: entries.filter((entry) => !hasMismatch(entry) && !hasMissing(entry)).length,
  mismatched: entries.filter(hasMismatch).length,
  missing: entries.filter((entry) => hasMissing(entry) && !hasMismatch(entry)).length,
})
