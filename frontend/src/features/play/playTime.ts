/** "2h 5m", or "2.1h". Null below a minute, which the form in hours cannot tell. */
export function playTime(seconds: number, inHours: boolean): string | null {
  if (inHours) return `${(seconds / 3600).toFixed(1)}h`
  if (seconds < 60) return null
  const hours = Math.floor(seconds / 3600)
  const minutes = Math.floor((seconds % 3600) / 60)
  return hours === 0 ? `${minutes}m` : `${hours}h ${minutes}m`
}
