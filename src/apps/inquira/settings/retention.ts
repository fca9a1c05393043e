/** For how many days answers can be kept. */
export const retention = [
  { value: '', label: 'Until I delete them' },
  { value: '30', label: '30 days' },
  { value: '90', label: '90 days' },
  { value: '365', label: 'One year' },
  { value: '1095', label: 'Three years' },
]
