/**
 * Draws a label beside its value, which comes already written as text.
 */
export const StatPill = ({ label, value }: { label: string; value: string }) => (
  <span className="inline-flex items-center gap-1.5 rounded-full border px-2.5 py-0.5 text-xs">
    <span className="text-muted-foreground">{label}</span>
    <b className="tabular-nums">{value}</b>
  </span>
)
