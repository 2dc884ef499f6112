export function AppRoot() {
  return <h1 className="font-mc p-8 text-2xl">Vornick Launcher</h1>
}
