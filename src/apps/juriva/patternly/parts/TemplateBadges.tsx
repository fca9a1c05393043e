import { Badge } from '#core/ui/Badge.tsx'
import type { Template } from '../records/templates.ts'

/** Where a template stands: reviewed, or on sale. */
export const TemplateBadges = ({
  template,
}: {
  template: Pick<Template, 'is_approved' | 'is_published'>
}) => (
  <>
    {template.is_approved && <Badge tone="success">Approved</Badge>}
    {template.is_published && <Badge tone="primary">Published</Badge>}
  </>
)
