import { useFrame } from '#core/frame/useFrame.ts'
import { TemplateEditor } from './TemplateEditor.tsx'
import { TemplateList } from './TemplateList.tsx'

/** All templates, or the one that the address names. */
export default function TemplatesView() {
  const { detail } = useFrame()
  return detail ? <TemplateEditor key={detail} id={detail} /> : <TemplateList />
}
