import { CompanyDetails } from '../../company/CompanyDetails.tsx'

export default function CompanyProfilePanel() {
  return <CompanyDetails />
}
