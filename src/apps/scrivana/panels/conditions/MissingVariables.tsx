import { Button } from '#core/ui/Button.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { fillIn } from '#lib/richText/fillIn.ts'
import { useOpenDocument } from '../../frame/openDocument.ts'
import { useScrivanaOverlayContext } from '../../frame/overlayContext.ts'
import { missingVariables } from './usedVariables.ts'
import { variableLabel } from './VariableField.tsx'

/** Before a document leaves the house: what its readers would find as "{{client_name}}". */
export function MissingVariables({ onLeave }: { onLeave: () => void }) {
  const { content, values } = useOpenDocument()
  const { setRightSidebarVisible, setRightSidebarPanel } = useScrivanaOverlayContext()
  const missing = missingVariables(fillIn(content(), values))
  if (missing.length === 0) return null
  const shown = missing.slice(0, 6).map(variableLabel)
  const more = missing.length - shown.length
  return (
    <Notice
      tone="warning"
      title="Not filled in yet"
      actions={
        <Button
          size="sm"
          variant="outline"
          onClick={() => {
            onLeave()
            setRightSidebarVisible(true)
            setRightSidebarPanel('variables')
          }}
        >
          Fill in
        </Button>
      }
    >
      {shown.join(', ')}
      {more > 0 && ` and ${more} more`}
    </Notice>
  )
}
