/** One point each for six characters, ten characters, a capital, a digit and anything else. */
export function passwordScore(password: string): number {
  const checks = [/.{6}/su, /.{10}/su, /[A-Z]/, /[0-9]/, /[^A-Za-z0-9]/]
  return checks.filter((check) => check.test(password)).length
}
