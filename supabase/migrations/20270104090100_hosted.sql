-- What the embedded host does by itself, a hosted project does by a timer and a trigger of its own.
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.call_due_work() returns void language plpgsql set search_path = '' as $$
declare
  v_url text;
  v_key text;
begin
  if not exists (select from public.due_work where status in ('waiting', 'running') and due_at <= now())
    or exists (select from public.due_work where status = 'running' and updated_at > now() - interval '2 minutes')
  then
    return;
  end if;
  execute 'select max(decrypted_secret) filter (where name = ''project_url''), max(decrypted_secret) filter (where name = ''service_key'')
    from vault.decrypted_secrets' into v_url, v_key;
  if v_url is null or v_key is null then
    raise warning 'Scheduled work waits: the vault lacks project_url or service_key.';
    return;
  end if;
  execute 'select net.http_post(url := $1, body := ''{}'', headers := $2, timeout_milliseconds := 60000)'
  using v_url || '/functions/v1/run-due-work', jsonb_build_object('Content-Type', 'application/json', 'Authorization', 'Bearer ' || v_key, 'apikey', v_key);
end $$;

create or replace function app.appoint_first() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  insert into public.user_roles (user_id, role) select new.id, 'super_admin' where (select count(*) from auth.users) = 1
  on conflict do nothing;
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

do $$ begin
  if to_regclass('auth.identities') is not null then
    create trigger appoint_first after insert on auth.users for each row execute function app.appoint_first();
  end if;
  if (select count(*) from pg_available_extensions where name in ('pg_cron', 'pg_net')) = 2 then
    create extension if not exists pg_cron;
    create extension if not exists pg_net;
    execute 'select cron.schedule(''due-work'', ''10 seconds'', ''select app.call_due_work()'')';
  end if;
end $$;
