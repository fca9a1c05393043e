-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.keep_headers_at_home() returns trigger language plpgsql set search_path = '' as $$
begin
  if new.headers = old.headers and new.headers <> '{}' and lower(substring(new.url from '^[^:]+://[^/?#]*')) <> lower(substring(old.url from '^[^:]+://[^/?#]*')) then
    raise exception 'Enter the headers again: they would be sent to another address.' using errcode = '23514';
  end if;
  return new;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger keep_headers_at_home before update of url on public.dealwright_webhooks for each row
  when (current_user = 'authenticated') execute function app.keep_headers_at_home();
