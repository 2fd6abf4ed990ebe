import './styles.css';
import { createRoot } from 'react-dom/client';
import { bootstrap } from '#bridge/client/window.ts';
import { App } from './shell/app.tsx';
import { signalReadyOnceDrawn } from './shell/ready-signal.ts';

document.documentElement.classList.toggle('dark', bootstrap.theme === 'dark');

createRoot(document.getElementById('root') as HTMLElement).render(<App />);
signalReadyOnceDrawn();
