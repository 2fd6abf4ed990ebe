import './floating.css';
import { createRoot } from 'react-dom/client';
import { FloatingScreen } from './floating/floating-screen.tsx';

/** The small windows have a program of their own: they come and go while other programs need the machine. */
createRoot(document.getElementById('root') as HTMLElement).render(<FloatingScreen />);
