import { ContactsPage } from './ContactsPage.tsx'

export default function CustomersPage() {
  return <ContactsPage kind="customer" place="customers" />
}
