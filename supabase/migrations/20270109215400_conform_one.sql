-- The beginning of what a webhook's receiver answered, for whoever looks for a mistake.
alter table public.webhook_deliveries add column answer text check (length(answer) <= 500);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.offerly_tell_of_template() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    perform app.happened(new, 'created');
  elsif exists (select from public.workspaces where id = old.workspace_id) then
    perform app.happened(old, 'deleted');
  end if;
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

select app.keep_history('public.offerly_templates', 'offerly', 'template', 'name', 'templates', p_remains => 'viewer');
create trigger tell after insert or delete on public.offerly_templates for each row execute function app.offerly_tell_of_template();
