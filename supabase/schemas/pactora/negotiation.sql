-- Rounds in which two sides settle a contract's words.

-- Begins the next round. The contract is locked meanwhile, so that two people can't get the same number.
create or replace function public.start_negotiation_round(p_contract_id uuid, p_title text default null, p_notes text default '')
returns public.pactora_negotiation_rounds language plpgsql security definer set search_path = '' as $$
declare
  v public.pactora_contracts;
  v_number int;
  v_round public.pactora_negotiation_rounds;
begin
  if not p_contract_id = any (app.open_contracts(array[p_contract_id], true)) then
    raise exception 'You can''t change this contract, or it no longer exists.' using errcode = '42501';
  end if;
  select * into v from public.pactora_contracts where id = p_contract_id for no key update;
  select coalesce(max(round_number), 0) + 1 into v_number from public.pactora_negotiation_rounds where contract_id = v.id;
  insert into public.pactora_negotiation_rounds (contract_id, workspace_id, round_number, title, notes, initiated_by)
  values (v.id, v.workspace_id, v_number, coalesce(p_title, 'Round ' || v_number), p_notes, auth.uid()) returning * into v_round;
  update public.pactora_contracts set status = 'negotiation' where id = v.id and status = 'draft';
  perform app.happened(v, 'negotiation_started', array[v.owner_id], jsonb_build_object('message', v_round.title,
    'notice', format('A round of negotiation on “%s” has begun', v.title), 'place', format('contracts/%s/negotiation', v.id)));
  return v_round;
end $$;
select app.offer('public.start_negotiation_round(uuid,text,text)', 'authenticated');

create or replace function app.pactora_close_round() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.status <> old.status and new.status = any ('{agreed,rejected,withdrawn}') then
    new.closed_at := now();
    perform app.happened(c, 'round_' || new.status, array[c.owner_id], jsonb_build_object('message', new.title,
      'notice', format('“%s” on “%s” is %s', new.title, c.title, new.status), 'place', format('contracts/%s/negotiation', c.id)))
    from public.pactora_contracts c where id = new.contract_id;
  end if;
  return new;
end $$;

create or replace function app.pactora_tell_of_redline() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.pactora_negotiation_rounds where id = new.round_id and closed_at is not null and status <> 'open') then
    raise exception 'This round is over. Begin another one.' using errcode = 'PT409', detail = 'closed';
  end if;
  perform app.happened(c, 'amendment_requested', array[c.owner_id], jsonb_build_object('message', coalesce(new.proposed_text, new.comment),
    'notice', format('A change of “%s” is asked for', c.title), 'place', format('contracts/%s/negotiation', c.id)))
  from public.pactora_contracts c where id = new.contract_id;
  return null;
end $$;

-- Accepts a change, or turns it down. With the words that it changes, an accepted one brings the whole text as it reads then
-- (src/apps/pactora/negotiation/resolveRedline.ts), written only over the text that it was made from.
create or replace function public.resolve_redline(p_id uuid, p_status text, p_content jsonb default null, p_text_revision int default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.pactora_redlines;
  v_contract public.pactora_contracts;
begin
  select * into v from public.pactora_redlines where id = p_id;
  if not v.contract_id = any (app.open_contracts(array[v.contract_id], true)) or v.id is null then
    raise exception 'You can''t change this contract, or it no longer exists.' using errcode = '42501';
  elsif p_status is null or p_status <> all ('{accepted,rejected}') then
    raise exception 'Accept or reject it.' using errcode = 'PT422';
  end if;
  -- The text before the contract, as whoever writes in it takes them.
  if p_status = 'accepted' and p_content is not null then
    update public.scrivana_documents set content = p_content
    where record_table = 'pactora_contracts' and record_id = v.contract_id and content_revision = p_text_revision;
    if not found then
      raise exception 'Somebody wrote in the text just now. Try again.' using errcode = 'PT409', detail = 'text_changed';
    end if;
  elsif p_status = 'accepted' and v.change_type <> 'comment' and coalesce(v.original_text, v.proposed_text, '') <> '' and exists (
    select from public.scrivana_documents where record_table = 'pactora_contracts' and record_id = v.contract_id)
  then
    raise exception 'An accepted change is written into the contract''s text.' using errcode = 'PT422', detail = 'text';
  end if;
  select * into v_contract from public.pactora_contracts where id = v.contract_id for no key update;
  update public.pactora_redlines set status = p_status, resolved_at = now(), resolved_by = auth.uid() where id = p_id and status = 'pending';
  if not found then raise exception 'This change was settled already.' using errcode = 'PT409', detail = 'settled'; end if;
  perform app.happened(v_contract, 'redline_' || p_status, array[v_contract.owner_id], jsonb_strip_nulls(jsonb_build_object(
    'from', v.original_text, 'to', v.proposed_text, 'message', case when coalesce(v.original_text, v.proposed_text) is null then v.comment end,
    'notice', format('A change of “%s” was %s', v_contract.title, p_status), 'place', format('contracts/%s/negotiation', v_contract.id))));
end $$;
select app.offer('public.resolve_redline(uuid,text,jsonb,integer)', 'authenticated');
