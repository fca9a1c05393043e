import type { RiskLevel } from '#lib/contracts/contracts.ts'

export interface ReadyClause {
  title: string
  body: string
  clause_type: string
  risk_level: RiskLevel
  is_standard: boolean
  is_fallback: boolean
}

/** The clauses that the app brings along: "# type | risk | standard or fallback: Title", and the text below it. */
export async function loadReadyClauses(): Promise<ReadyClause[]> {
  const { default: text } = await import('./clauses.md?raw')
  return text.split(/^# /m).flatMap((part) => {
    const [, type, risk, rank, title, body] =
      /^(\w+) \| (\w+) \| (\w+): (.+)\n\n([\s\S]*?)\s*$/.exec(part) ?? []
    if (!title || !type || !body) return []
    return [
      {
        title,
        body,
        clause_type: type,
        risk_level: risk as RiskLevel,
        is_standard: rank === 'standard',
        is_fallback: rank === 'fallback',
      },
    ]
  })
}
