import { TemplatesSidebarPanel } from './TemplatesSidebarPanel.tsx'
import { useTemplate } from './useTemplate.ts'

/** Begins another document: the one that is open stays as it is. */
export default function TemplatesPanel() {
  return <TemplatesSidebarPanel onSelectTemplate={useTemplate()} />
}
