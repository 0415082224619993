/** Every service that the server answers. */
import './chat.ts';
import './feed.ts';
import './login.ts';
