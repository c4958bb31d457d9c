/** The editor's place in the program until it is built. */
export default function EditorWindow() {
  return <main className="grid h-full place-items-center text-muted">Quillary Editor</main>;
}
