-- Whether a person's duties have passed to someone else for an agreement, today.
create or replace function app.covers(p_delegation public.inkseal_delegations, p_document public.inkseal_documents) returns boolean
language sql stable set search_path = '' as $$
  select p_delegation.status in ('active', 'pending') and p_delegation.workspace_id = p_document.workspace_id
    and current_date between p_delegation.starts_on and coalesce(p_delegation.ends_on, current_date)
    and case p_delegation.scope
      when 'all' then true
      when 'specific-documents' then p_document.id::text = any (p_delegation.scope_values)
      when 'specific-types' then p_document.document_type = any (p_delegation.scope_values)
      else p_document.tags && p_delegation.scope_values end
$$;

-- Whether the caller stands in for someone where an agreement is concerned.
create or replace function app.stands_in(p_user_id uuid, p_document_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.inkseal_delegations g join public.inkseal_documents d on d.id = p_document_id
    where g.delegator_id = p_user_id and app.covers(g, d) and lower(g.delegate_email) = app.my_email()
      and app.has_proven_address())
$$;

-- Checks a delegation against what the workspace allows, and sees to its first and last day.
create or replace function app.guard_delegation() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_rule jsonb;
begin
  new.delegate_email := lower(trim(new.delegate_email));
  if new.status = 'revoked' then
    -- What was handed over comes back.
    perform public.schedule_work('inkseal-delegation', jsonb_build_object('delegation_id', new.id), now(), format('%s revoked', new.id));
    return new;
  end if;
  if tg_op = 'UPDATE' and old.status in ('revoked', 'expired') then
    raise exception 'This delegation has ended. Make a new one.' using errcode = 'PT409';
  elsif new.delegate_email !~ '^\S+@\S+$' then
    raise exception 'Enter the e-mail address of whoever stands in.' using errcode = 'PT422';
  elsif new.delegate_email = (select lower(email) from auth.users where id = new.delegator_id) then
    raise exception 'Choose someone other than yourself.' using errcode = 'PT422';
  elsif not app.has_proven_address() then
    raise exception 'Confirm your own e-mail address first: only then is it certain whose signature is handed over.' using errcode = 'PT422';
  end if;
  for v_rule in select rule from public.inkseal_delegation_policies where workspace_id = new.workspace_id and is_active loop
    if v_rule ->> 'kind' = 'members_only' and not exists (
      select from public.workspace_members m join auth.users u on u.id = m.user_id
      where m.workspace_id = new.workspace_id and m.role <> 'guest' and lower(u.email) = new.delegate_email) then
      raise exception 'Here only members of the workspace may stand in.' using errcode = 'PT422';
    elsif v_rule ->> 'kind' = 'most_days' and coalesce(new.ends_on - new.starts_on >= (v_rule ->> 'days')::integer, true) then
      raise exception 'Here a delegation ends after at most % days.', v_rule ->> 'days' using errcode = 'PT422';
    elsif v_rule ->> 'kind' = 'reason' and coalesce(trim(new.reason), '') = '' then
      raise exception 'Here a delegation needs a reason.' using errcode = 'PT422';
    end if;
  end loop;
  new.status := case when new.ends_on < current_date then 'expired' when new.starts_on > current_date then 'pending' else 'active' end;
  perform public.schedule_work('inkseal-delegation', jsonb_build_object('delegation_id', new.id),
    greatest(now(), new.starts_on::timestamptz), format('%s %s', new.id, clock_timestamp()));
  if new.ends_on is not null then
    perform public.schedule_work('inkseal-delegation', jsonb_build_object('delegation_id', new.id),
      new.ends_on::timestamptz + interval '1 day', format('%s until %s', new.id, new.ends_on));
  end if;
  return new;
end $$;

-- Brings a delegation to where it stands today, and gives the agreements whose links are to be mailed anew: where it
-- has begun, those that wait for its owner, and where it has ended, those that come back to them.
create or replace function public.inkseal_follow_delegation(p_id uuid) returns setof uuid
language plpgsql security definer set search_path = '' as $$
declare
  v public.inkseal_delegations;
  v_signer record;
begin
  select * into v from public.inkseal_delegations where id = p_id for update;
  if v.status in ('active', 'pending') then
    update public.inkseal_delegations set
      status = case when ends_on < current_date then 'expired' when starts_on > current_date then 'pending' else 'active' end
    where id = p_id returning * into v;
  end if;
  if v.status in ('expired', 'revoked') then
    for v_signer in
      select s.id, s.document_id, s.name, s.email, s.stands_in_for, d.status as document_status from public.inkseal_signers s
      join public.inkseal_documents d on d.id = s.document_id
      where s.stands_in_for ->> 'delegation_id' = p_id::text and s.status = 'pending'
        and d.status in ('draft', 'sent', 'pending', 'in_progress', 'expired')
    loop
      update public.inkseal_signers set name = v_signer.stands_in_for ->> 'name', email = v_signer.stands_in_for ->> 'email', stands_in_for = null
      where id = v_signer.id;
      perform app.note_agreement(v_signer.document_id, v_signer.id, 'delegation_ended', '{}',
        jsonb_build_object('from', v_signer.name, 'from_email', v_signer.email, 'to', v_signer.stands_in_for ->> 'name'));
      -- One that has expired may be extended later, and its signers hear of it then.
      if v_signer.document_status <> 'expired' then return next v_signer.document_id; end if;
    end loop;
  end if;
  return query select d.id from public.inkseal_documents d
    where app.covers(v, d) and d.status in ('pending', 'in_progress') and exists (
      select from public.inkseal_signers s join auth.users u on lower(u.email) = lower(trim(s.email))
      where s.document_id = d.id and s.status = 'pending' and u.id = v.delegator_id);
end $$;
select app.offer('public.inkseal_follow_delegation(uuid)', 'service_role');
