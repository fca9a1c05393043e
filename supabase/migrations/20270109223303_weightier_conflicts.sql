-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.juriva_note_conflicts(p_workspace_id uuid, p_checked jsonb, p_found jsonb) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_checked uuid[];
  v_count int := 0;
  v record;
  v_was text;
  v_conflict public.juriva_conflicts;
begin
  with seen as (select * from jsonb_populate_recordset(null::public.juriva_parties, p_checked)), done as (
    update public.juriva_parties p set checked_at = now() from seen s
    where p.id = s.id and p.workspace_id = p_workspace_id and (p.name, p.company, p.email, p.role) is not distinct from (s.name, s.company, s.email, s.role)
    returning p.id)
  select coalesce(array_agg(id), '{}') into v_checked from done;
  delete from public.juriva_conflicts c where party_id = any (v_checked) and resolved_at is null and waived_at is null
    and not exists (select from jsonb_to_recordset(p_found) f (party_id uuid, other_id uuid) where (f.party_id, f.other_id) = (c.party_id, c.other_id));
  for v in
    select a.id as party_id, b.id as other_id, a.name as entity_a, b.name as entity_b, a.role as role_a, b.role as role_b, a.matter_id,
      b.matter_id as other_matter_id, f.severity, left(f.reason, 2000) as reason, m.responsible_id, m.created_by
    from jsonb_to_recordset(p_found) f (party_id uuid, other_id uuid, severity text, reason text)
    join public.juriva_parties a on a.id = f.party_id join public.juriva_parties b on b.id = f.other_id join public.juriva_matters m on m.id = a.matter_id
    where a.id = any (v_checked) and a.workspace_id = p_workspace_id and b.workspace_id = p_workspace_id and a.matter_id <> b.matter_id
  loop
    if exists (
      select from public.juriva_conflicts c where (resolved_at is not null or waived_at is not null) and (
        (party_id, other_id, entity_a, entity_b, role_a, role_b) = (v.party_id, v.other_id, v.entity_a, v.entity_b, v.role_a, v.role_b)
        or (party_id, other_id, entity_a, entity_b, role_a, role_b) = (v.other_id, v.party_id, v.entity_b, v.entity_a, v.role_b, v.role_a)))
    then
      delete from public.juriva_conflicts where (party_id, other_id) = (v.party_id, v.other_id) and resolved_at is null and waived_at is null;
      continue;
    end if;
    -- Known already: only what is said about it may be new. Somebody hears of that once it weighs more, as when a former client is one again.
    v_was := (select severity from public.juriva_conflicts
      where (party_id, other_id) = (v.party_id, v.other_id) and resolved_at is null and waived_at is null);
    if v_was is null then
      insert into public.juriva_conflicts (workspace_id, party_id, other_id, matter_id, other_matter_id, entity_a, entity_b, role_a, role_b, severity, reason)
      values (p_workspace_id, v.party_id, v.other_id, v.matter_id, v.other_matter_id, v.entity_a, v.entity_b, v.role_a, v.role_b, v.severity, v.reason)
      on conflict (least(party_id, other_id), greatest(party_id, other_id)) where resolved_at is null and waived_at is null do nothing returning * into v_conflict;
      continue when v_conflict.id is null;
      v_count := v_count + 1;
    else
      update public.juriva_conflicts set entity_a = v.entity_a, entity_b = v.entity_b, role_a = v.role_a, role_b = v.role_b, severity = v.severity, reason = v.reason
      where (party_id, other_id) = (v.party_id, v.other_id) and resolved_at is null and waived_at is null returning * into v_conflict;
      continue when v_was = v.severity or v.severity <> 'conflict';
    end if;
    perform app.happened(v_conflict, 'found', array[app.juriva_first_here(p_workspace_id, v.responsible_id, v.created_by)], jsonb_build_object(
      'by', 'The conflict check', 'severity', 'warning', 'notice', format('%s may be in conflict with %s', v.entity_a, v.entity_b), 'message', v.reason));
  end loop;
  return v_count;
end $$;

select app.offer('public.juriva_note_conflicts(uuid,jsonb,jsonb)', 'service_role');

create or replace function app.juriva_tell_of_matter() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    perform app.happened(new, 'opened', array[new.responsible_id], '{"notice": "A new matter is yours"}');
  elsif tg_op = 'DELETE' then
    if exists (select from public.workspaces where id = old.workspace_id) then perform app.happened(old, 'deleted'); end if;
  else
    if new.status <> old.status then
      perform app.happened(new, 'status_changed', array[new.responsible_id], jsonb_build_object('from', old.status, 'to', new.status));
      -- A client of today weighs more than a former one.
      update public.juriva_parties set checked_at = null where 'closed' in (old.status, new.status) and id in (
        select party_id from public.juriva_conflicts where other_matter_id = new.id and resolved_at is null and waived_at is null);
    end if;
    if new.responsible_id is distinct from old.responsible_id then
      perform app.happened(new, 'assigned', array[new.responsible_id], app.changes(old, new, 'responsible_id') || '{"notice": "A matter is yours now"}');
    end if;
    perform app.happened(new, 'changed', p_details => app.changes(old, new, 'title', 'matter_number', 'practice_area', 'opened_on'));
  end if;
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.
