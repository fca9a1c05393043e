import { ContactsPage } from './ContactsPage.tsx'

export default function VendorsPage() {
  return <ContactsPage kind="vendor" place="vendors" />
}
