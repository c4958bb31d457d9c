/** Shows nothing until updates are built. */
export default function UpdateToastWindow() {
  return null;
}
