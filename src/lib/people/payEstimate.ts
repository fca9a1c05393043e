const toCents = (amount: number) => Math.round(amount * 100) / 100

/** What is left of a salary once a flat 15 % is off. It gives somebody an idea; nobody is paid by it. */
export const estimatePay = (salary: number) => ({
  tax: toCents(salary * 0.15),
  net: toCents(salary * 0.85),
})
