import { Copy } from 'lucide-react'
import { copyLink } from '#core/outside/ShareLinkDialog.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'

/** The link of an invitation that no mail server could send. */
export const UnsentLinkDialog = ({ link, onClose }: { link: string; onClose: () => void }) => (
  <Dialog open size="sm" title="Hand over the link yourself" onOpenChange={onClose}>
    <DialogBody>
      <Notice tone="warning">
        No mail server is set up, so neither links nor access codes reach anyone.
      </Notice>
      <Field label="Link">
        <div className="flex gap-2">
          <Input readOnly value={link} onFocus={(event) => event.currentTarget.select()} />
          <Button variant="outline" onClick={() => copyLink(link)}>
            <Copy aria-hidden /> Copy
          </Button>
        </div>
      </Field>
    </DialogBody>
    <DialogFooter>
      <Button onClick={onClose}>Done</Button>
    </DialogFooter>
  </Dialog>
)
