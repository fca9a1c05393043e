-- Approvals, for the records of any app: who is asked, in which order and about which state of a record.
--
-- People are asked about a record as it stands, by its "revision". Once that changes, those who were asked are told, and what
-- they approved no longer counts. Only those asked decide, on the revision that they saw, and nobody about what they wrote or
-- asked for. These functions alone write requests and decisions, and none is ever deleted.

-- Opens this for a table with a row for each person who is asked, and gives it the columns that it lacks:
--   p_column   its column with the record, whose table has app.keep_history
--   p_place    where in its app a record is shown to whoever decides: 'contracts/{id}/approvals'
--   p_tells    (id): what has to be known of a record, as JSON: "revision", its "writers", and the "people" who hear what became of it
--   p_follows  (id, state): its request is now "pending", "approved", "rejected", "withdrawn" or "lapsed"
create or replace function app.hold_approvals(p_table regclass, p_column name, p_place text, p_tells text, p_follows text) returns void
language plpgsql set search_path = '' as $$
declare
  v_table constant name := (select relname from pg_class where oid = p_table);
  v_records constant name := (
    select r.relname from pg_constraint k join pg_class r on r.oid = k.confrelid join pg_attribute a on a.attrelid = k.conrelid and a.attnum = k.conkey[1]
    where k.conrelid = p_table and k.contype = 'f' and a.attname = p_column limit 1);
begin
  perform format('%s(uuid)', p_tells)::regprocedure, format('%s(uuid,text)', p_follows)::regprocedure;
  execute format($f$alter table %s
    -- Of an account that no longer exists, the decision remains.
    add column if not exists approver_id uuid references auth.users (id) on delete set null,
    -- What was asked for at once belongs together.
    add column if not exists request_id uuid not null default gen_random_uuid(),
    add column if not exists sequence int not null default 1,
    add column if not exists needs_all boolean not null default true,
    add column if not exists status text not null default 'pending',
    add column if not exists revision int not null default 1,
    add column if not exists requested_by uuid default auth.uid() references auth.users (id) on delete set null,
    add column if not exists due_date date,
    add column if not exists comments text check (length(comments) <= 10000),
    add column if not exists decided_at timestamptz,
    add column if not exists delegated_to uuid references auth.users (id) on delete set null,
    add column if not exists delegated_at timestamptz,
    add column if not exists created_at timestamptz not null default now(),
    -- "waiting" is whoever is asked after others, "lapsed" whoever no longer needs to answer.
    add constraint known_status check (status in ('waiting', 'pending', 'approved', 'rejected', 'changes_requested', 'delegated', 'escalated',
      'withdrawn', 'lapsed'))$f$, p_table);
  execute format('create index on %s (request_id)', p_table);
  execute format('revoke insert, update, delete on %s from authenticated', p_table);
  insert into app.approval_kinds (approvals, record_column, records, place, tells, follows)
  values (v_table, p_column, v_records, p_place, p_tells, p_follows);
end $$;

create or replace function app.approval_kind(p_table text) returns app.approval_kinds
language plpgsql stable security definer set search_path = '' as $$
declare v app.approval_kinds;
begin
  select * into v from app.approval_kinds where approvals = p_table;
  if v.approvals is null then raise exception 'There is no app.hold_approvals for %.', p_table; end if;
  return v;
end $$;

-- The record with what its app tells of it. It stays so until the end of the transaction.
create or replace function app.approved_record(p_kind app.approval_kinds, p_record_id uuid) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_record jsonb;
  v_says jsonb;
begin
  execute format('select to_jsonb(r) from public.%I r where id = $1 for no key update', p_kind.records) into v_record using p_record_id;
  execute format('select %s($1)', p_kind.tells) into v_says using p_record_id;
  return v_record || v_says;
end $$;

-- Where a record stands by the latest request about it, or null where nobody was ever asked.
create or replace function app.approval_state(p_table text, p_record_id uuid, p_revision int) returns text
language plpgsql stable security definer set search_path = '' as $$
declare
  v constant app.approval_kinds := app.approval_kind(p_table);
  v_state text;
begin
  execute format('select case
      when count(*) = 0 then null
      when max(revision) <> $2 then ''lapsed''
      when bool_or(status = ''withdrawn'') then ''withdrawn''
      when bool_or(status in (''rejected'', ''changes_requested'')) then ''rejected''
      when bool_or(status in (''pending'', ''waiting'')) then ''pending''
      when bool_or(status = ''approved'') then ''approved''
      else ''lapsed'' end
    from public.%1$I where request_id = (select request_id from public.%1$I where %2$I = $1 order by created_at desc, request_id limit 1)',
    p_table, v.record_column) into v_state using p_record_id, p_revision;
  return v_state;
end $$;

-- Of these people those who may decide about a record: members who neither wrote it nor ask for the approval.
create or replace function app.may_approve(p_record jsonb, p_people uuid[], p_asker uuid) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(user_id order by array_position(p_people, user_id)), '{}') from public.workspace_members
  where workspace_id = (p_record ->> 'workspace_id')::uuid and user_id = any (p_people) and role <> 'guest'
    and user_id is distinct from p_asker and not app.list(p_record -> 'writers') ? user_id::text
$$;

-- Whoever runs the workspace, where those who should decide can't. Nobody is asked twice.
create or replace function app.admin_to_approve(p_record jsonb, p_asker uuid, p_asked uuid[] default '{}') returns uuid
language sql stable security definer set search_path = '' as $$
  select user_id from public.workspace_members
  where workspace_id = (p_record ->> 'workspace_id')::uuid and role in ('owner', 'admin') and user_id <> all (p_asked)
    and user_id = any (app.may_approve(p_record, array[user_id], p_asker))
  order by role = 'owner', created_at, user_id limit 1
$$;

-- Tells those with a part in a request what became of it. "%s" in the notice is the record's title.
create or replace function app.tell_of_request(
  p_kind app.approval_kinds, p_record jsonb, p_event text, p_people uuid[], p_notice text, p_message text default null, p_is_logged boolean default true
) returns void language plpgsql security definer set search_path = '' as $$
begin
  execute format('select app.%I(r, $2, $3, $4) from public.%I r where id = $1', case when p_is_logged then 'happened' else 'notify' end, p_kind.records)
  using (p_record ->> 'id')::uuid, p_event, p_people, jsonb_strip_nulls(jsonb_build_object(
    'notice', replace(p_notice, '%s', p_record ->> (app.history_kind(p_kind.records)).title_column),
    'message', nullif(trim(p_message), ''), 'place', app.fill_place(p_kind.place, p_record)));
end $$;

create or replace function app.people_of(p_record jsonb, p_further uuid[] default '{}') returns uuid[] language sql immutable set search_path = '' as $$
  select array(select id::uuid from jsonb_array_elements_text(p_record -> 'people') id where id is not null union select unnest(p_further))
$$;

-- Asks for approval of a record as it stands, for functions that have seen to it that the caller may. The steps are asked one
-- after the other: [{"approval_type": "all", "approver_ids": []}], where any other type needs one of them only. In a route that
-- others laid out, whoever left, wrote the record or sends it is passed over, and an admin stands in where nobody else is left.
-- Where all are needed, one stands in for each who left: what two should read is never decided by the other alone.
-- p_more holds further columns of the app's table.
create or replace function app.ask_approval(p_table text, p_record_id uuid, p_steps jsonb, p_is_route boolean default false, p_more jsonb default '{}')
returns void language plpgsql security definer set search_path = '' as $$
declare
  v constant app.approval_kinds := app.approval_kind(p_table);
  v_record constant jsonb := app.approved_record(v, p_record_id);
  v_request_id constant uuid := gen_random_uuid();
  v_named uuid[];
  v_people uuid[];
  v_left uuid;
  v_admin uuid;
  v_rows jsonb := '[]';
  v_step record;
begin
  if app.approval_state(p_table, p_record_id, (v_record ->> 'revision')::int) = 'pending' then
    raise exception 'People are being asked already. Take that back before you ask others.' using errcode = 'PT409', detail = 'asked';
  end if;
  for v_step in select step, n from jsonb_array_elements(p_steps) with ordinality s (step, n) loop
    v_named := array(select distinct app.as_id(id) from jsonb_array_elements_text(app.list(v_step.step -> 'approver_ids')) id);
    continue when v_named = '{}';
    v_people := app.may_approve(v_record, v_named, auth.uid());
    if not p_is_route and cardinality(v_people) < cardinality(v_named) then
      raise exception '% can’t approve this: nobody decides about what they wrote or send.',
        (select string_agg(app.person_label(id), ', ') from unnest(v_named) id where id <> all (v_people)) using errcode = 'PT409', detail = 'own';
    elsif v_step.step ->> 'approval_type' = 'all' then
      for v_left in select person from unnest(v_named) person where not exists (
        select from public.workspace_members where workspace_id = (v_record ->> 'workspace_id')::uuid and user_id = person and role <> 'guest')
      loop
        v_admin := app.admin_to_approve(v_record, auth.uid(), v_named || v_people);
        if v_admin is null then
          raise exception '% has left, and no admin can approve in their place. Have the route changed, then ask again.', app.person_label(v_left)
            using errcode = 'PT409', detail = 'left';
        end if;
        v_people := v_people || v_admin;
      end loop;
    end if;
    if v_people = '{}' then
      v_people := array_remove(array[app.admin_to_approve(v_record, auth.uid())], null);
    end if;
    if v_people = '{}' then
      raise exception 'Nobody is left who could approve this: people don’t decide about what they wrote or send.' using errcode = 'PT409', detail = 'nobody';
    end if;
    v_rows := v_rows || (
      select jsonb_agg(p_more || jsonb_build_object(v.record_column, p_record_id, 'approver_id', id, 'request_id', v_request_id, 'sequence', v_step.n,
        'needs_all', v_step.step ->> 'approval_type' = 'all', 'revision', v_record -> 'revision', 'requested_by', auth.uid(), 'status', 'waiting'))
      from unnest(v_people) id);
  end loop;
  if v_rows = '[]' then raise exception 'Choose who shall approve this.' using errcode = 'PT422'; end if;

  execute format('insert into public.%1$I (%2$s) select %2$s from jsonb_populate_recordset(null::public.%1$I, $1)', p_table,
    (select string_agg(quote_ident(key), ', ') from jsonb_object_keys(v_rows -> 0) key)) using v_rows;
  perform app.tell_of_request(v, v_record, 'approval_requested', '{}', null);
  perform app.ask_next(v, v_record, v_request_id);
  execute format('select %s($1, ''pending'')', v.follows) using p_record_id;
end $$;

-- Asks those whose turn it is now, if the step before is done.
create or replace function app.ask_next(p_kind app.approval_kinds, p_record jsonb, p_request_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_people uuid[];
begin
  execute format('with asked as (
      update public.%1$I set status = ''pending'' where request_id = $1 and status = ''waiting'' and sequence = (
        select min(sequence) from public.%1$I where request_id = $1 and status in (''pending'', ''waiting''))
      returning approver_id)
    select array_agg(approver_id) from asked', p_kind.approvals) into v_people using p_request_id;
  perform app.tell_of_request(p_kind, p_record, 'approval_requested', v_people, 'Please approve “%s”', null, false);
end $$;

-- Ends what is still open of a request, and says whom it concerned.
create or replace function app.end_request(p_kind app.approval_kinds, p_request_id uuid, p_status text) returns uuid[]
language plpgsql security definer set search_path = '' as $$
declare v_people uuid[];
begin
  execute format('select array_agg(distinct approver_id) filter (where status in (''pending'', ''approved'')) from public.%I where request_id = $1',
    p_kind.approvals) into v_people using p_request_id;
  execute format('update public.%I set status = $2 where request_id = $1 and status in (''pending'', ''waiting'')', p_kind.approvals)
  using p_request_id, p_status;
  return coalesce(v_people, '{}');
end $$;

-- The decision of whoever was asked, on the revision that they saw.
create or replace function public.decide_approval(p_table text, p_id uuid, p_status text, p_revision int, p_comments text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v constant app.approval_kinds := app.approval_kind(p_table);
  v_record_id uuid;
  v_record jsonb;
  v_asked record;
  v_state text;
begin
  if p_status is null or p_status <> all ('{approved,rejected,changes_requested}') then
    raise exception 'Approve, reject or ask for changes.' using errcode = 'PT422';
  end if;
  execute format('select %I from public.%I where id = $1 and approver_id = $2', v.record_column, p_table) into v_record_id using p_id, auth.uid();
  -- Nobody changes the record between this look at it and the decision.
  v_record := app.approved_record(v, v_record_id);
  if v_record is null or not (v_record ->> 'workspace_id')::uuid = any (app.my_workspaces()) then
    raise exception 'Only those who were asked decide.' using errcode = '42501';
  end if;
  execute format('select * from public.%I where id = $1 for update', p_table) into v_asked using p_id;
  if v_asked.status = 'waiting' then
    raise exception 'Others decide first. You will hear when it is your turn.' using errcode = 'PT409', detail = 'waiting';
  elsif v_asked.status = any ('{lapsed,withdrawn}') then
    raise exception 'This no longer needs your decision: it has changed, was taken back, or somebody else has decided.' using errcode = 'PT409', detail = 'lapsed';
  elsif v_asked.status <> 'pending' then
    raise exception 'Approval has already been decided' using errcode = 'PT409', detail = 'decided';
  elsif p_revision is distinct from (v_record ->> 'revision')::int or v_asked.revision <> p_revision then
    raise exception 'This has changed since you opened it. Look at it once more, then decide.' using errcode = 'PT409', detail = 'changed';
  elsif app.may_approve(v_record, array[auth.uid()], v_asked.requested_by) = '{}' then
    raise exception 'Nobody decides about what they wrote or asked for. Pass it on to a colleague.' using errcode = '42501', detail = 'own';
  end if;

  execute format('update public.%I set status = $2, comments = coalesce(nullif(trim($3), ''''), comments), decided_at = now() where id = $1', p_table)
  using p_id, p_status, p_comments;
  if p_status <> 'approved' then perform app.end_request(v, v_asked.request_id, 'lapsed');
  else
    -- Where one of a step is enough, the others are free; and nobody is asked a second time in a later one.
    execute format('update public.%1$I a set status = ''lapsed'' where request_id = $1 and (
        status = ''pending'' and sequence = $2 and not needs_all
        or status = ''waiting'' and (approver_id = $3 or not needs_all and exists (
          select from public.%1$I o where o.request_id = $1 and o.sequence = a.sequence and o.approver_id = $3)))', p_table)
    using v_asked.request_id, v_asked.sequence, auth.uid();
  end if;
  v_state := app.approval_state(p_table, v_record_id, p_revision);
  -- The others hear of the end, not of every step.
  perform app.tell_of_request(v, v_record, case when v_state = 'pending' then 'approval_given' else p_status end,
    case when v_state = 'pending' then '{}' else app.people_of(v_record, array[v_asked.requested_by]) end,
    case p_status when 'approved' then '“%s” is approved' when 'rejected' then '“%s” was rejected' else 'Changes are asked for in “%s”' end, p_comments);
  if v_state = 'pending' then perform app.ask_next(v, v_record, v_asked.request_id);
  else execute format('select %s($1, $2)', v.follows) using v_record_id, v_state; end if;
end $$;
select app.offer('public.decide_approval(text,uuid,text,integer,text)', 'authenticated');

-- Somebody else decides in place of whoever was asked: they hand it over themselves, and admins do for those who left.
create or replace function public.delegate_approval(p_table text, p_id uuid, p_to uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v constant app.approval_kinds := app.approval_kind(p_table);
  v_record_id uuid;
  v_record jsonb;
  v_asked record;
begin
  execute format('select %I from public.%I where id = $1', v.record_column, p_table) into v_record_id using p_id;
  v_record := app.approved_record(v, v_record_id);
  execute format('select * from public.%I where id = $1 for update', p_table) into v_asked using p_id;
  if v_record is null or not (v_record ->> 'workspace_id')::uuid = any (app.my_workspaces())
    or v_asked.approver_id is distinct from auth.uid() and (not (v_record ->> 'workspace_id')::uuid = any (app.my_workspaces('admin')) or exists (
      select from public.workspace_members where workspace_id = (v_record ->> 'workspace_id')::uuid and user_id = v_asked.approver_id and role <> 'guest'))
  then
    raise exception 'Only whoever was asked passes this on, or an admin once they have left.' using errcode = '42501';
  elsif v_asked.status <> all ('{pending,waiting}') then
    raise exception 'Approval has already been decided' using errcode = 'PT409', detail = 'decided';
  elsif app.may_approve(v_record, array[p_to], v_asked.requested_by) = '{}' then
    raise exception 'Choose a colleague who neither wrote this nor asks for its approval.' using errcode = 'PT409', detail = 'own';
  end if;
  perform app.pass_on(v, v_record, v_asked.id, v_asked.request_id, p_to, 'delegated');
end $$;
select app.offer('public.delegate_approval(text,uuid,uuid)', 'authenticated');

-- Closes one person's part of a request and opens the same for another.
create or replace function app.pass_on(p_kind app.approval_kinds, p_record jsonb, p_id uuid, p_request_id uuid, p_to uuid, p_status text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_is_asked boolean;
  v_status text;
begin
  execute format('select exists (select from public.%I where request_id = $1 and approver_id = $2 and status in (''pending'', ''waiting'', ''approved''))',
    p_kind.approvals) into v_is_asked using p_request_id, p_to;
  if v_is_asked then raise exception '% was asked as well. Choose somebody else.', app.person_label(p_to) using errcode = 'PT409', detail = 'asked'; end if;
  execute format('insert into public.%1$I select (jsonb_populate_record(a, jsonb_build_object(''id'', gen_random_uuid(), ''approver_id'', $2))).*
    from public.%1$I a where id = $1 returning status', p_kind.approvals) into v_status using p_id, p_to;
  execute format('update public.%I set status = $2, delegated_to = $3, delegated_at = now() where id = $1', p_kind.approvals) using p_id, p_status, p_to;
  perform app.tell_of_request(p_kind, p_record, 'approval_' || p_status, case v_status when 'pending' then array[p_to] else '{}' end, 'Please approve “%s”');
end $$;

-- Brings what people haven't answered before an admin. Nothing happens where nobody is asked or no admin is left.
create or replace function app.escalate_approvals(p_table text, p_record_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v constant app.approval_kinds := app.approval_kind(p_table);
  v_record constant jsonb := app.approved_record(v, p_record_id);
  v_asked record;
  v_to uuid;
begin
  for v_asked in execute format('select * from public.%I where %I = $1 and status = ''pending'' order by created_at, id', p_table, v.record_column) using p_record_id loop
    execute format('select app.admin_to_approve($1, $2, array_agg(approver_id) filter (where approver_id is not null)) from public.%I where request_id = $3', p_table)
    into v_to using v_record, v_asked.requested_by, v_asked.request_id;
    if v_to is not null then perform app.pass_on(v, v_record, v_asked.id, v_asked.request_id, v_to, 'escalated'); end if;
  end loop;
end $$;

-- Takes a request back: whoever asked, or an admin. The record is then as little approved as if nobody had been asked.
create or replace function public.withdraw_approval(p_table text, p_record_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v constant app.approval_kinds := app.approval_kind(p_table);
  v_record constant jsonb := app.approved_record(v, p_record_id);
  v_request_id uuid;
begin
  execute format('select request_id from public.%I where %I = $1 and status in (''pending'', ''waiting'') and (requested_by = auth.uid() or $2) limit 1',
    p_table, v.record_column) into v_request_id using p_record_id, (v_record ->> 'workspace_id')::uuid = any (app.my_workspaces('admin'));
  if v_request_id is null or not (v_record ->> 'workspace_id')::uuid = any (app.my_workspaces()) then
    raise exception 'Only an open request can be taken back, by whoever asked or an admin.' using errcode = '42501';
  end if;
  perform app.tell_of_request(v, v_record, 'approval_withdrawn', app.end_request(v, v_request_id, 'withdrawn'), '“%s” no longer needs your approval');
  execute format('select %s($1, ''withdrawn'')', v.follows) using p_record_id;
end $$;
select app.offer('public.withdraw_approval(text,uuid)', 'authenticated');

-- For the app, once a record has left a revision behind.
create or replace function app.lapse_approvals(p_table text, p_record_id uuid, p_revision int) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v constant app.approval_kinds := app.approval_kind(p_table);
  v_request record;
  v_record jsonb;
begin
  if coalesce(app.approval_state(p_table, p_record_id, p_revision), '') <> all ('{pending,approved}') then return; end if;
  v_record := app.approved_record(v, p_record_id);
  execute format('select request_id, requested_by from public.%I where %I = $1 order by created_at desc, request_id limit 1', p_table, v.record_column)
  into v_request using p_record_id;
  perform app.tell_of_request(v, v_record, 'approval_lapsed',
    app.people_of(v_record, array[v_request.requested_by] || app.end_request(v, v_request.request_id, 'lapsed')),
    '“%s” has changed: its approval no longer counts');
  execute format('select %s($1, ''lapsed'')', v.follows) using p_record_id;
end $$;

-- Who left decides nothing any more. Whoever asked hears of it, and admins, who ask somebody else.
create or replace function app.tell_of_left_approver() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v app.approval_kinds;
  v_asked record;
  v_admins constant uuid[] := array(
    select user_id from public.workspace_members where workspace_id = old.workspace_id and role in ('owner', 'admin') and user_id <> old.user_id);
begin
  if tg_op = 'UPDATE' and new.role <> 'guest' or not exists (select from public.workspaces where id = old.workspace_id) then return null; end if;
  for v in select * from app.approval_kinds loop
    for v_asked in execute format('select %1$I as record_id, array_agg(distinct requested_by) as askers from public.%2$I a
      join public.%3$I r on r.id = a.%1$I and r.workspace_id = $1 where approver_id = $2 and a.status in (''pending'', ''waiting'') group by 1',
      v.record_column, v.approvals, v.records) using old.workspace_id, old.user_id
    loop
      perform app.tell_of_request(v, app.approved_record(v, v_asked.record_id), 'approver_left', v_admins || v_asked.askers,
        '“%s” waits for somebody who has left', 'Ask somebody else for the approval.', false);
    end loop;
  end loop;
  return null;
end $$;
