/** What a report comes to, in a line above its table: "Returns: 12  Refunded: $340.00". */
export const SummaryLine = ({ figures }: { figures: Record<string, string | number> }) => (
  <p className="flex flex-wrap gap-x-6 gap-y-1 text-muted-foreground">
    {Object.entries(figures).map(([label, value]) => (
      <span key={label}>
        {`${label}: `}
        <strong className="font-semibold text-foreground tabular-nums">{value}</strong>
      </span>
    ))}
  </p>
)
