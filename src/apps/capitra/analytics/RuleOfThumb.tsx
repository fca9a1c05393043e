import { Badge } from '#core/ui/Badge.tsx'

/** Stands beside figures that no source of ours says. */
export const RuleOfThumb = () => (
  <span title="Usual figures of such rounds, from no source of this year">
    <Badge>Rule of thumb</Badge>
  </span>
)
