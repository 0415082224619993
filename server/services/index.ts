/** Every service that the server answers. */
import './chat.ts';
import './login.ts';
