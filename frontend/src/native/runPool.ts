/** Works through the items, at most `limit` at a time. Rejects with the first failure. */
export async function runPool<T>(items: readonly T[], limit: number, work: (item: T) => Promise<void>) {
  const rest = items.values()
  const worker = async () => {
    for (const item of rest) await work(item)
  }
  await Promise.all(Array.from({ length: Math.min(limit, items.length) }, worker))
}
