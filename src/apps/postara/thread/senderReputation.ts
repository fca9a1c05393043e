/** How well a mailbox knows a sender, by their mails alone: anybody may write ten of them. */
export const reputationLevel = (emailCount: number) =>
  emailCount >= 10
    ? 'trusted'
    : emailCount >= 5
      ? 'frequent'
      : emailCount >= 2
        ? 'occasional'
        : 'new'

/** The time that somebody takes, in the unit that fits it. */
export const responseUnit = (hours: number | null) =>
  hours === null
    ? (['avgNone', 0] as const)
    : hours < 1
      ? (['avgMinutes', Math.round(hours * 60)] as const)
      : hours < 24
        ? (['avgHours', Math.round(hours)] as const)
        : (['avgDays', Math.round(hours / 24)] as const)
