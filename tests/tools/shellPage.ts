import * as connection from '../../shell/page/connection';
import { guardPage } from '../../shell/page/guards';

/** What a page of the layer's own tests runs first: it does what the test sends it. */
guardPage();
Object.assign(globalThis, { connection, received: [] });
connection.subscribe('run', async (id, code) => {
  try {
    const run = new Function('connection', `return (async () => { ${code} })()`);
    connection.post('ran', id, await run(connection), null);
  } catch (error) {
    connection.post('ran', id, null, String(error));
  }
});
