import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import path from 'node:path';

/** Makes a certificate that nobody trusts but who is told to; `names` as in "DNS:somewhere.test,IP:127.0.0.1". */
export function makeCertificate(folder: string, names: string): { file: string; key: Buffer; cert: Buffer } {
  const openssl =
    'req -x509 -newkey ec -pkeyopt ec_paramgen_curve:prime256v1 -nodes -days 2 -subj /CN=orvo.test';
  const files = ['-keyout', 'key.pem', '-out', 'certificate.pem', '-addext', `subjectAltName=${names}`];
  execFileSync('openssl', [...openssl.split(' '), ...files], { cwd: folder, stdio: 'ignore' });
  const file = path.join(folder, 'certificate.pem');
  return { file, key: readFileSync(path.join(folder, 'key.pem')), cert: readFileSync(file) };
}
