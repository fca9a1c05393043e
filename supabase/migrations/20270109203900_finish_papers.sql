-- A deleted contract's files go as well.

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.offerly_count_text() returns trigger language plpgsql set search_path = '' as $$
begin
  new.title := trim(new.title);
  if tg_op = 'UPDATE' and new.body is distinct from old.body then
    new.body_revision := old.body_revision + 1;
    -- Whoever stores their own words brings along those of others, who may still be at it.
    new.writers := coalesce((select jsonb_object_agg(key, value) from jsonb_each(old.writers) where (value #>> '{}')::timestamptz > now() - interval '1 hour'), '{}')
      || case when auth.uid() is null then '{}' else jsonb_build_object(auth.uid(), now()) end;
  end if;
  return new;
end $$;

create or replace function public.offerly_set_status(p_ids uuid[], p_status text, p_with_unfinished boolean default false)
returns table (title text, writer text) language plpgsql security definer set search_path = '' as $$
#variable_conflict use_column
declare
  v_publishes constant boolean := p_status = 'published';
  v_sections public.offerly_content_sections[];
begin
  perform from public.offerly_content_sections
  where id = any (p_ids) and workspace_id = any (app.my_workspaces('editor')) order by id for update;
  if v_publishes and not p_with_unfinished then
    return query select s.title, app.person_label(w.key::uuid) from public.offerly_content_sections s cross join jsonb_each_text(s.writers) w
      where s.id = any (p_ids) and s.workspace_id = any (app.my_workspaces('editor'))
        and w.key <> auth.uid()::text and w.value::timestamptz > now() - interval '2 minutes'
        and s.body is distinct from s.published_body
      order by s.position, s.id, w.value;
    if found then return; end if;
  end if;
  update public.offerly_content_sections set
    status = p_status,
    published_title = case when v_publishes then title end,
    published_body = case when v_publishes then body end,
    published_at = case when v_publishes then now() end
  where id = any (p_ids) and workspace_id = any (app.my_workspaces('editor'));
  select coalesce(array_agg(s), '{}') into v_sections from public.offerly_content_sections s
  where id = any (p_ids) and workspace_id = any (app.my_workspaces('editor'));
  if cardinality(v_sections) <> (select count(distinct id) from unnest(p_ids) id) then
    raise exception 'You can''t change these sections, or one of them no longer exists.' using errcode = '42501';
  end if;
  perform app.happened(v_sections, case when v_publishes then 'published' else 'taken_off' end);
end $$;

select app.offer('public.offerly_set_status(uuid[],text,boolean)', 'authenticated');

create or replace function app.pactora_drop_files() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_paths jsonb;
begin
  if tg_table_name = 'pactora_contracts' then
    select jsonb_agg(old.workspace_id || '/pactora/' || file_key) into v_paths from public.pactora_attachments where contract_id = old.id;
  else
    select jsonb_agg(c.workspace_id || '/pactora/' || file_key) into v_paths from gone g join public.pactora_contracts c on c.id = g.contract_id;
  end if;
  if v_paths is not null then perform public.schedule_work('pactora-remove-files', jsonb_build_object('paths', v_paths)); end if;
  return old;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger drop_files before delete on public.pactora_contracts for each row execute function app.pactora_drop_files();
create trigger drop_files after delete on public.pactora_attachments referencing old table as gone
  for each statement execute function app.pactora_drop_files();
