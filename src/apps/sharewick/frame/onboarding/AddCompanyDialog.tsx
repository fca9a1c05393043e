import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { CompanySetup, type CreatedCompany } from './CompanySetup.tsx'

interface AddCompanyDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  onCreated: (company: CreatedCompany) => void
}

export function AddCompanyDialog({ open, onOpenChange, onCreated }: AddCompanyDialogProps) {
  return (
    <Dialog open={open} onOpenChange={onOpenChange} title="Add a company" size="xl">
      <DialogBody className="pb-5">
        <CompanySetup
          onCreated={(company) => {
            onOpenChange(false)
            onCreated(company)
          }}
        />
      </DialogBody>
    </Dialog>
  )
}
