import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { ProfileSettings } from './ProfileSettings.tsx'

/** From the account menu of every app. */
export const ProfileDialog = ({ onClose }: { onClose: () => void }) => (
  <Dialog
    open
    onOpenChange={onClose}
    title="Your profile"
    description="How colleagues see you, in every workspace."
  >
    <DialogBody className="pb-5">
      <ProfileSettings />
    </DialogBody>
  </Dialog>
)
