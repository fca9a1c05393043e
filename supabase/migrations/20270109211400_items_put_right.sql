create table app.gatheron_heard_items (
  recording_id uuid not null references public.gatheron_recordings (id) on delete cascade,
  heard text not null,
  primary key (recording_id, heard)
);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.remember_heard_item() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  insert into app.gatheron_heard_items (recording_id, heard)
  select old.recording_id, app.name_key(old.text) where exists (select from public.gatheron_recordings where id = old.recording_id)
  on conflict do nothing;
  return null;
end $$;

create or replace function public.note_action_items(p_recording_id uuid, p_items jsonb) returns void language plpgsql security definer set search_path = '' as $$
begin
  delete from public.gatheron_action_items where recording_id = p_recording_id and source = 'ai' and not is_touched;
  insert into public.gatheron_action_items (recording_id, text, priority, assignee_name, due_date, source)
  select p_recording_id, left(i ->> 'text', 2000), coalesce(i ->> 'priority', 'medium'), left(i ->> 'assignee', 200), (i ->> 'due')::date, 'ai'
  from jsonb_array_elements(p_items) i
  where trim(i ->> 'text') <> '' and not exists (
    select from public.gatheron_action_items where recording_id = p_recording_id and app.name_key(text) = app.name_key(left(i ->> 'text', 2000)))
    and not exists (select from app.gatheron_heard_items where recording_id = p_recording_id and heard = app.name_key(left(i ->> 'text', 2000)));
end $$;

select app.offer('public.note_action_items(uuid,jsonb)', 'service_role');
set check_function_bodies = on;
-- End of the functions.

create trigger remember after delete or update of text on public.gatheron_action_items for each row
  when (old.source = 'ai' and current_user in ('anon', 'authenticated')) execute function app.remember_heard_item();
