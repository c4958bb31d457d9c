import buildProgram from '../../tests/tools/buildProgram';
import createTemporaryFolder from '../../tests/tools/temporaryFolder';

/** Tests find them built. The returned function removes them. */
export function buildTestPages(): () => void {
  const remove = createTemporaryFolder();
  buildProgram();
  return () => remove?.();
}
