/**
 * Two people who change the same rows in different orders can come to wait for each other. A server with many
 * connections then gives one of them up, whole, and says so: asked again, it does what was asked.
 */
export const throughDeadlocks =
  (ask: typeof fetch): typeof fetch =>
  async (input, init) => {
    for (let tries = 1; ; tries += 1) {
      const response = await ask(input, init)
      if (response.status !== 500 || tries === 5) return response
      if (!(await response.clone().text()).includes('"40P01"')) return response
    }
  }
