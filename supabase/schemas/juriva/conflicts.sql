-- Conflicts of interest. Names are compared by src/lib/legal/conflicts.ts, since two spellings are no business of SQL.

-- The parties that nobody has looked for yet, and all with whom one of them could be in conflict: for each spelling the
-- latest matters.
create or replace function public.juriva_unchecked_parties(p_workspace_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  with fresh as materialized (
    select id, matter_id, name, company, email, role from public.juriva_parties
    where workspace_id = p_workspace_id and checked_at is null order by created_at, id limit 500
  )
  select jsonb_build_object(
    'fresh', coalesce((select jsonb_agg(to_jsonb(f)) from fresh f), '[]'),
    'known', case when exists (select from fresh) then public.juriva_known_parties(p_workspace_id, array(select distinct role from fresh)) else '[]' end)
$$;
select app.offer('public.juriva_unchecked_parties(uuid)', 'service_role');

-- Clients against everybody else; those against each other are no conflict of ours. One entry for each spelling, with the
-- latest of its parties.
create or replace function public.juriva_known_parties(p_workspace_id uuid, p_roles text[]) returns jsonb
language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_object('name', name, 'company', company, 'email', email, 'role', role, 'isOpen', is_open, 'ids', ids)), '[]') from (
    select min(p.name) as name, min(p.company) as company, p.email, p.role, m.status <> 'closed' as is_open, (array_agg(p.id order by p.created_at desc))[:10] as ids
    from public.juriva_parties p join public.juriva_matters m on m.id = p.matter_id
    where p.workspace_id = p_workspace_id and p.role = any (case when 'client' = any (p_roles) then '{client,opposing,witness,related}'::text[] else '{client}' end)
    group by lower(p.name), lower(p.company), p.email, p.role, m.status <> 'closed') k
$$;
select app.offer('public.juriva_known_parties(uuid,text[])', 'service_role');

-- What was found for parties as they were read: [{party_id, other_id, severity, reason}]. Who was renamed meanwhile is looked
-- for again. What somebody decided about a pair holds as long as both have the names and parts that were decided about.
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

-- Who clears a conflict, or notes that it was waived, answers for it with their name. Neither is taken back.
create or replace function public.juriva_settle_conflict(p_id uuid, p_notes text default null, p_waiver jsonb default null) returns public.juriva_conflicts
language plpgsql security definer set search_path = '' as $$
declare v public.juriva_conflicts;
begin
  select * into v from public.juriva_conflicts where id = p_id and workspace_id = any (app.my_agreement_workspaces()) for update;
  if v.id is null then
    raise exception 'This conflict is not yours to decide, or it no longer exists.' using errcode = '42501';
  elsif v.resolved_at is not null or p_waiver is not null and v.waived_at is not null then
    raise exception 'Somebody has decided about this already.' using errcode = 'PT409';
  end if;
  if p_waiver is not null then
    if coalesce(trim(p_waiver ->> 'reason'), '') = '' or coalesce(trim(p_waiver ->> 'granted_by'), '') = '' then
      raise exception 'Say who granted the waiver, and why.' using errcode = '23514';
    end if;
    update public.juriva_conflicts set waived_at = now(), waived_by = auth.uid(), waived_by_name = app.person_label(auth.uid()),
      waiver_reason = trim(p_waiver ->> 'reason'), waiver_granted_by = trim(p_waiver ->> 'granted_by'), waiver_condition = nullif(trim(p_waiver ->> 'condition'), '')
    where id = p_id returning * into v;
    perform app.happened(v, 'waived', p_details => jsonb_build_object('message', v.waiver_reason));
  else
    update public.juriva_conflicts set severity = 'clear', resolved_at = now(), resolved_by = auth.uid(), resolved_by_name = app.person_label(auth.uid()),
      notes = coalesce(nullif(trim(p_notes), ''), notes) where id = p_id returning * into v;
    perform app.happened(v, 'cleared', p_details => jsonb_build_object('message', v.notes));
  end if;
  return v;
end $$;
select app.offer('public.juriva_settle_conflict(uuid,text,jsonb)', 'authenticated');
