/** Sends a file with what Node itself has, and prints by how many bytes the memory grew: `node bare-upload.ts FILE URL HEADERS`. */
import { createReadStream, statSync } from 'node:fs';
import { request } from 'node:http';
import { memoryUsage } from 'node:process';

const [file = '', url = '', headers = '{}'] = process.argv.slice(2);
const before = memoryUsage.rss();
let most = before;
const watch = setInterval(() => {
  most = Math.max(most, memoryUsage.rss());
}, 20);
const sending = request(url, {
  method: 'PUT',
  headers: { ...JSON.parse(headers), 'content-length': statSync(file).size },
});
sending.on('response', (reply) => {
  reply.resume().on('end', () => {
    clearInterval(watch);
    console.log(reply.statusCode === 200 ? most - before : Number.NaN);
  });
});
createReadStream(file).pipe(sending);
