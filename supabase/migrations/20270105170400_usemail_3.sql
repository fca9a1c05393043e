-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.heraldo_mark_left() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.heraldo_subscribers set unsubscribed_at = now()
  where workspace_id = new.workspace_id and lower(email) = new.value and unsubscribed_at is null;
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger mark_left after insert or update on public.heraldo_suppressions
for each row when (new.source = 'reader' and new.entry_type = 'email') execute function app.heraldo_mark_left();

-- Those who left by the letter of another app until now.
update public.heraldo_subscribers r set unsubscribed_at = s.created_at from public.heraldo_suppressions s
where s.workspace_id = r.workspace_id and s.entry_type = 'email' and s.source = 'reader' and s.value = lower(r.email) and r.unsubscribed_at is null;
