-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.require_time() returns void language plpgsql set search_path = '' as $$
begin
  if clock_timestamp() > statement_timestamp() + interval '4 seconds'
    and nullif(current_setting('request.jwt.claims', true), '')::jsonb ->> 'role' in ('anon', 'authenticated')
    and clock_timestamp() > statement_timestamp() + coalesce(nullif(current_setting('app.patience', true), ''), '4 seconds')::interval
      * coalesce(nullif(current_setting('app.pace', true), '')::float, 1)
  then
    raise exception 'This takes too long at once. Nothing of it was stored: try it in smaller parts.' using errcode = '57014';
  end if;
end $$;
set check_function_bodies = on;
-- End of the functions.
