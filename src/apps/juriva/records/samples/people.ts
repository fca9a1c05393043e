/** The lawyers of the sample practice. */
export const samplePeople: Readonly<Record<string, string>> = {
  'sample-mara': 'Mara Lindqvist',
  'sample-jonah': 'Jonah Adeyemi',
  'sample-priya': 'Priya Raman',
  'sample-tomas': 'Tomás Vidal',
}
