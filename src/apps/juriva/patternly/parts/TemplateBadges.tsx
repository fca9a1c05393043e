import { Badge } from '#core/ui/Badge.tsx'
import type { Template } from '../records/templates.ts'

/** Where a template stands: reviewed, on sale, or brought along by the app. */
export const TemplateBadges = ({
  template,
}: {
  template: Pick<Template, 'is_standard' | 'is_approved' | 'is_published'>
}) => (
  <>
    {template.is_standard && <Badge>Standard</Badge>}
    {template.is_approved && <Badge tone="success">Approved</Badge>}
    {template.is_published && <Badge tone="primary">Published</Badge>}
  </>
)
