/**
 * Contacts written as tuples of name, role, company and email, which the map at the end names by
 * position. A missing company or email is an empty string, not null.
 */
export const sampleContacts = [
  ['Amos Tidewater', 'client', 'Tidewater Logistics', 'amos@tidewaterlogistics.example'],
  ['Ravi Menon', 'client', '', 'ravi.menon@mail.example'],
  ['Lucía Ferrer', 'client', '', 'lucia.ferrer@mail.example'],
  ['Helene Brandt', 'counsel', 'Brandt & Roe', 'brandt@brandtroe.example'],
  ['Dr. Ilse Maurer', 'expert', 'Maurer Optics Lab', 'ilse@maurerlab.example'],
  ['Registry, room 12', 'court', 'District Court', ''],
  ['Sam Okonkwo', 'vendor', 'Court reporters', 'sam@reporters.example'],
].map(([name, role, company, email]) => ({ name, role, company, email }))
