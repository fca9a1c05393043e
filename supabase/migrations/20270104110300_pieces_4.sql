-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.heraldo_guard_comment() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    new.workspace_id := (select workspace_id from public.heraldo_campaigns where id = new.campaign_id);
    new.author_id := auth.uid();
  elsif (new.author_id, new.campaign_id) is distinct from (old.author_id, old.campaign_id)
    or new.body <> old.body and old.author_id <> auth.uid() then
    raise exception 'Only its author can change what this says.' using errcode = '42501';
  end if;
  return new;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger guard_comment before insert or update on public.heraldo_comments
  for each row when (current_user = 'authenticated') execute function app.heraldo_guard_comment();
